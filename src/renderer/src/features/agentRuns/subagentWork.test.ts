/*
 * Runs short logs through subagentWork, backgroundToolActivity and runLogLines and compares the
 * words that come out. A step is a pair of kind and data, which eventsOf numbers from 1 and casts
 * to an event. For the work of a sub-agent, told then flattens each item to its round, followed by
 * its text or by the message and search state of its activity.
 */
import { expect, it } from 'vitest'
import type { AgentRunEvent } from '@renderer/services/loomwell/agentRuns/events'
import { runLogLines } from './runLogLines'
import { backgroundToolActivity, subagentWork } from './subagentWork'

/**
 * The data is a plain object, so the compiler does not check its shape against the kind.
 */
type Step = { [Kind in AgentRunEvent['kind']]: [Kind, object] }[AgentRunEvent['kind']]

const eventsOf = (steps: readonly Step[]) =>
  steps.map(([kind, data], index) => ({
    id: `e${index + 1}`,
    run_id: 'run',
    event_seq: index + 1,
    kind,
    data,
    created_at: '2026-01-01T00:00:00Z',
  })) as AgentRunEvent[]

const say = (delta: string): Step => ['output_delta', { delta, output_seq: 1 }]
const call = (tool: string, group: string | null, more = {}): Step => [
  'activity',
  { tool, group, ...more },
]
const operation_id = 'a'.repeat(64)
/**
 * Searches made here share one operation_id, so subagentWork takes them for reports on the same
 * search.
 */
const search = (state: string) => call('web_search', 'lamps', { state, operation_id })
const think = (text: string): Step => ['reasoning_summary', { text, attempt: 1 }]

/**
 * An answer in round 0 reads "0 One" and a finished search "0 lamps succeeded"; trim removes the
 * space left where there is no search state.
 */
const told = (steps: readonly Step[]) =>
  subagentWork(eventsOf(steps)).map(
    ({ round, text, activity }) =>
      `${round} ${text ?? `${activity?.message} ${activity?.searchState ?? ''}`.trim()}`,
  )

// In the case of the search found again, "Lost" puts the search into round 1. The reset removes
// "Lost" but leaves the search and its round, and the failure is then written into that same item.
it.each<[string, Step[], string[]]>([
  [
    'joins an answer that only a status interrupts',
    [say('One '), ['status', { status: 'running' }], say(' two\u0000\n')],
    ['0 One  two\n'],
  ],
  [
    'begins a round with the first activity after an answer, whatever was said to the agent between',
    [
      say('One'),
      ['steering', { message: ' Two ' }],
      call('listTree', null),
      call('listTree', null),
    ],
    ['0 One', '0 Two', '1 Exploring', '1 Exploring'],
  ],
  [
    'keeps what was done when an attempt starts over, not what was written',
    [
      think('Why'),
      call('readFile', 'a.md'),
      say('Lost'),
      ['attempt_reset', { attempt: 2, reason: 'steering' }],
      say('New'),
    ],
    ['0 Read a.md', '0 New'],
  ],
  [
    'shows a search once, as it ended',
    [search('running'), call('reasoning_item', null), search('succeeded'), search('running')],
    ['0 lamps succeeded'],
  ],
  [
    'finds a search again after an attempt started over',
    [
      say('Lost'),
      search('running'),
      ['attempt_reset', { attempt: 2, reason: 'provider_recovery' }],
      search('failed'),
    ],
    ['1 lamps failed'],
  ],
  [
    'words searches that do not say how far they are',
    [call('web_search', 'MCP'), call('web_search', 'lamps')],
    ['0 Searched web', '0 Searched web for lamps'],
  ],
])('%s', (_, steps, expected) => {
  expect(told(steps)).toEqual(expected)
})

// As groups, "file_read" names no file, and "Loomwell" and "MCP" name where a tool comes from. The
// remaining groups are taken for what the tool was used on.
it.each([
  ['readDocument', 'file_read', 'reading', 'Read file'],
  ['readDocument', 'Loomwell', 'tool_call', 'Reading Loomwell'],
  ['readFile', 'Plan.md', 'reading', 'Read Plan.md'],
  ['searchDocuments', 'lamps', 'search', 'Searching for lamps'],
  ['listTree', 'Launch', 'search', 'Searching Launch'],
  ['createIssue', 'MCP', 'tool_call', 'MCP'],
  ['createIssue', undefined, 'tool_call', 'Using createIssue'],
  ['activity', undefined, 'tool_call', 'Working'],
])('calls the tool %s on %s %s: "%s"', (tool, group, kind, message) => {
  expect(backgroundToolActivity(tool, group)).toEqual({ tool, kind, message })
})

// The last piece is a single space and stays in the answer's line. The steering message is empty
// once its control character and white space are gone, so it gets no line.
it('gives the pieces of an answer one line of the log, and what has no words none', () => {
  const steps = [call('readFile', 'a.md'), think('Why'), say('See [[Pl'), say('an]]'), say(' ')]
  const lines = runLogLines(eventsOf([...steps, ['steering', { message: ' \u0007 ' }]]))
  expect(lines.map(({ text }) => text)).toEqual(['readFile · a.md', 'See [[Plan]] '])
})

it('starts a new line of the log when an agent starts over', () => {
  const restart: Step = ['attempt_reset', { attempt: 2, reason: 'steering' }]
  const steps = [say('The second '), think('Prices first'), say('off'), restart, say('The first')]
  expect(runLogLines(eventsOf(steps)).map(({ text }) => text)).toEqual([
    'The second off',
    'The first',
  ])
})
