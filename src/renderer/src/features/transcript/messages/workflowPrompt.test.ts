/*
 * Checks that a message splits into typed text, a suffix and the parsed references, and that text
 * and suffix together give the message back. References are read from the end, and the first one
 * that cannot be read stops the search.
 */
import { expect, it } from 'vitest'
import { splitWorkflowPromptContext, workflowPromptContext } from './workflowPrompt'

const LAUNCH = {
  workflow_id: '0B9E7C52-8A1D-4E3F-B6D4-72E95A1C866F',
  title: 'Launch "week"\n',
  source_path: null,
}
const PRICES = { ...LAUNCH, title: 'Prices', source_path: 'operations/Prices.wf.yaml' }
const launch = `\n\n${workflowPromptContext(LAUNCH)}`
const prices = `\n\n${workflowPromptContext(PRICES)}`

/**
 * Still valid JSON with the same values, but not the exact text that `workflowPromptContext`
 * writes, so it does not count as a reference.
 */
const spaced = launch.replace('":"', '": "')

// A reference at the very start stays text, as a prompt has to precede the suffix. An unreadable
// last reference also keeps the good one before it in the text.
it.each<[what: string, text: string, references: string, workflows: object[]]>([
  ['references in their order', 'Hurry\n\n', launch + prices, [LAUNCH, PRICES]],
  ['no reference', 'Hurry', '', []],
  ['a reference in place of the prompt', launch, prices, [PRICES]],
  ['text after a reference', `Hurry${launch} now`, '', []],
  ['a reference in other JSON', `Hurry${prices}${spaced}`, '', []],
  ['a reference after other JSON', `Hurry${spaced}`, prices, [PRICES]],
  ['a reference without a path', `Hurry${launch.replace(',"source_path":null', '')}`, '', []],
  ['a reference without a title', `Hurry${prices.replace('"Prices"', '" "')}`, '', []],
  ['a reference to no workflow', `Hurry${prices.replace('0B9E', 'XXXX')}`, '', []],
])('splits a prompt with %s', (_, text, suffix, workflows) => {
  expect(splitWorkflowPromptContext(text + suffix)).toEqual({ text, suffix, workflows })
})
