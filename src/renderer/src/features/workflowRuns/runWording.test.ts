/*
 * Checks how runs are put into words and states, with plain values and no deployment. Event lines,
 * durations, the state of each step and the way back to a page are each tested through one
 * function, and nothing is shared between the tests.
 */
import { expect, it } from 'vitest'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import { executionNodeStates } from './executionNodeStates'
import { runDuration, runEventLabel } from './runWording'
import { workflowBackTarget } from './workflowPaths'

// A message goes before a reason, whose underscores become spaces. Unknown statuses and kinds give
// an empty line.
it.each([
  ['trigger_accepted', { trigger_kind: 'cron' }, 'Scheduled trigger accepted'],
  ['node_started', { attempt_number: 2 }, 'Started · attempt 2'],
  ['run_failed', { message: 'No answer', reason: 'x' }, 'Failed · No answer'],
  [
    'run_failed',
    { message: null, reason: 'connector_unreachable' },
    'Failed · connector unreachable',
  ],
  ['run_finished', { status: 'succeeded' }, 'Succeeded'],
  ['run_finished', { status: 'vanished' }, ''],
  ['something_new', {}, ''],
])('words %s with %j', (kind, data, text) => {
  expect(runEventLabel({ kind, data })).toBe(text)
})

it('says how long a run has taken, also when clocks differ', () => {
  const at = (time: string) => `2027-01-04T${time}Z`
  const run = (started: string | null, ended: string | null) =>
    runDuration(
      { started_at: started && at(started), terminal_at: ended && at(ended) },
      Date.parse(at('09:00:59.900')),
    )
  // Now is 09:00:59.900, so 59.9 seconds round down to 59. An hour and 65 seconds stay in minutes,
  // and a start after now counts as 0.
  expect([
    run(null, null),
    run('09:00:00', null),
    run('09:00:00', '10:01:05'),
    run('09:05:00', null),
  ]).toEqual(['—', '59s', '61m 5s', '0s'])
})

it('shows how far a run is at each step', () => {
  const graph: WorkflowGraph = { name: '', trigger: { id: 'start', type: 'schedule' }, nodes: [] }
  const events = [
    { kind: 'trigger_accepted', node_id: null },
    { kind: 'node_completed', node_id: 'write' },
    { kind: 'node_completed', node_id: 'check' },
    { kind: 'node_started', node_id: 'write' },
  ]
  const states = (status: string, current_node_id: string | null, isConnected = true) =>
    executionNodeStates(graph, { status, current_node_id }, events, isConnected)
  // "write" is left out although it completed once, because it has started again since.
  const before = { start: 'completed', check: 'completed' }
  expect(states('running', 'write')).toEqual({ ...before, write: 'running' })
  expect(states('running', 'write', false)).toEqual(before)
  expect(states('needs_attention', 'check')).toEqual({ ...before, check: 'attention' })
  expect(states('succeeded', null)).toEqual(before)
})

it.each([
  ['/workflows', true],
  ['/workflows?view=log', true],
  ['/workflows/abc/runs/1?back=x', true],
  ['/workflows/', false],
  ['/workflows//abc', false],
  ['/workflowsx', false],
  ['/settings', false],
  ['https://a.example/workflows', false],
  [null, false],
])('follows a way back to %s: %s', (value, isFollowed) => {
  // Only the list itself, with or without a query, and paths with a filled first segment are
  // followed.
  expect(workflowBackTarget(value, 'elsewhere')).toBe(isFollowed ? value : 'elsewhere')
})
