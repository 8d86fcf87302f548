/*
 * Checks the text and matching helpers of the step details without rendering anything: which
 * issues belong to which step, how capabilities are worded, and what a schedule without a time
 * says.
 */
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import { expect, it } from 'vitest'
import { capabilityText } from './capabilityText'
import { scheduleText } from './StepDetails'
import { stepIssues } from './stepIssues'

it('knows whose issues they are, by the id of a step or by its place', () => {
  // Eleven nodes are needed for s10 to exist: its id begins with s1, so a bare prefix match would
  // hand "s10.to" to s1 as well.
  const nodes = Array.from({ length: 11 }, (_, n) => ({ id: `s${n}`, type: 'end' }))
  const graph: WorkflowGraph = { name: '', trigger: { id: 'start', type: 'schedule' }, nodes }
  const paths = [
    'nodes[10].agent',
    'nodes[1]',
    's1[0]',
    's10.to',
    'start',
    'trigger.cadence',
    'trigger',
  ]
  const issues = paths.map((path) => ({ code: '', message: '', path }))
  const pathsOf = (id: string) => stepIssues(issues, graph, id).map(({ path }) => path)
  expect(pathsOf('s1')).toEqual(['nodes[1]', 's1[0]'])
  expect(pathsOf('s10')).toEqual(['nodes[10].agent', 's10.to'])
  // The bare path "trigger" is not among them: besides the trigger's own id, only paths beginning
  // with "trigger." count.
  expect(pathsOf('start')).toEqual(['start', 'trigger.cadence'])
})

it.each([
  ['google', true, 'Gmail (older grant): Allowed'],
  ['google_docs', 'read_write', 'Google Docs: Read and write'],
  ['loomwell', 'read_only', 'Loomwell: read only'],
  ['max_web_searches', 0, 'Max Web Searches: 0'],
  ['mcp_connectors', ['a'], 'Mcp Connectors: Unknown'],
])('words the right to use %s: %j', (key, value, text) => {
  expect(capabilityText(key, value)).toBe(text)
})

it('says that nobody has set the time of a schedule', () => {
  const cadence = { kind: 'recurring', timezone: 'Europe/Lisbon', recurrence: { type: 'daily' } }
  expect(scheduleText({ id: 'start', type: 'schedule', cadence })).toBe(
    'Daily schedule; time not configured · Europe/Lisbon',
  )
})
