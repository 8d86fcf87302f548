/*
 * Feeds whole YAML texts to readWorkflowFileGraph and checks that each gives either a graph or a
 * one-line problem. The faulty texts are mostly FILE with one spot changed; the large ones are
 * generated, to show that size alone cannot stall the reader.
 */
import { expect, it } from 'vitest'
import { readWorkflowFileGraph } from './readWorkflowFileGraph'

const FILE = `
schema_version: 1
name: Weekly stock
action_mode: auto
trigger: { id: monday, type: schedule }
nodes:
  - id: count
    type: agent
    agent: { instructions: Count it., capabilities: { loomwell: off } }
    next: done
  - { id: done, type: end }
`

it('reads the steps of a file', () => {
  expect(readWorkflowFileGraph(FILE)).toMatchObject({
    problem: null,
    graph: { name: 'Weekly stock', nodes: [{ id: 'count', next: 'done' }, { id: 'done' }] },
  })
})

/**
 * Each line repeats the list before it nine times, so the last stands for 9^10, about 3.5 billion,
 * entries. It takes only 81 aliases, below MAX_ALIASES, so the refusal comes from toJS and not
 * from findFault.
 */
const laughs = ['a: &a0 [x, x, x, x, x, x, x, x, x]']
  .concat(
    Array.from({ length: 9 }, (_, n) => `b${n}: &a${n + 1} [${`*a${n}, `.repeat(9).slice(0, -2)}]`),
  )
  .join('\n')

/**
 * 50,000 lines make any work that grows with the square of the keys or aliases overrun the time
 * limit below.
 */
const lines = (line: (n: number) => string) => Array.from({ length: 50_000 }, (_, n) => line(n))

it.each([
  ['another version', FILE.replace('version: 1', 'version: 2'), /^schema_version: /],
  ['a step of an unknown kind', FILE.replace('type: end', 'type: wait'), /^nodes\.1\.type: /],
  ['an id that two steps have', FILE.replace('id: done', 'id: monday'), /IDs must be unique/],
  ['a list', '- a', /^Workflow: /],
  ['no YAML', 'name: [a', /^[^\n]+ at line 1, column \d+$/],
  ['a key that stands there twice', `${FILE}name: Other`, /^Map keys must be unique at line 12, /],
  ['a text that would fill the memory', laughs, /alias/i],
  ['very many keys', lines((n) => `k${n}: 1`).join('\n'), /^schema_version: /],
  ['very many aliases', ['a: &a 1', ...lines((n) => `k${n}: *a`)].join('\n'), /aliases/],
])('says at once what is wrong with %s', (_, content, problem) => {
  const before = process.cpuUsage()
  expect(readWorkflowFileGraph(content)).toEqual({
    graph: null,
    problem: expect.stringMatching(problem),
  })
  // The time of the processor: what a clock tells depends on what else the machine does.
  expect(process.cpuUsage(before).user / 1e6).toBeLessThan(5)
})
