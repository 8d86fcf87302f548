/*
 * Pins the titles and one-line descriptions of steps, and the text that tells when a trigger
 * starts a workflow. The tables go through the fallbacks in turn, from a full label down to a
 * fixed word.
 */
import { expect, it } from 'vitest'
import type {
  WorkflowCadence,
  WorkflowNode,
  WorkflowRecurrence,
} from '@renderer/services/loomwell/workflows/graph'
import { workflowNodeIntent, workflowNodeTitle, workflowTriggerIntent } from './titles'

const agent = (id: string, agent: object, label?: string): WorkflowNode => ({
  id,
  type: 'agent',
  label,
  agent,
})
const instructions = 'Summarise the new tickets. Then file them.'

// A label wins over the id, a telling id over the profile, and the profile over the instructions.
// "agent_2" and "step-0a1b2c3d" count as generic and are passed over. The long text has 73
// characters: its first 53 end in the space after the 52 letters, which is trimmed before the
// ellipsis.
it.each<[WorkflowNode, string]>([
  [agent('agent_2', {}, '  Sort   them '), 'Sort them'],
  [agent('review_draft.final', { instructions }), 'Review Draft Final'],
  [agent('agent_2', { instructions }), 'Summarise the new tickets'],
  [agent('step-0a1b2c3d', { profile: 'default', instructions }), 'Summarise the new tickets'],
  [agent('node', { profile: 'triage_lead', instructions }), 'Triage Lead'],
  [agent('task_1', { instructions: `${'a'.repeat(52)} ${'b'.repeat(20)}` }), `${'a'.repeat(52)}…`],
  [agent('0a1b2c3d-0a1b-4c3d-8a1b-0a1b2c3d4e5f', {}), 'Agent'],
  [{ id: 'step_3', type: 'human_review', choices: [] }, 'Human Review'],
  [{ id: 'step_4', type: 'end' }, 'End'],
  [{ id: 'step_5', type: 'wait', label: 'Wait a day' }, 'Wait a day'],
])('calls %j "%s"', (node, title) => {
  expect(workflowNodeTitle(node)).toBe(title)
})

// A choice with neither label nor value is left out of the list. A review that requires a response
// shows its question instead of its choices.
it.each<[WorkflowNode, string]>([
  [agent('a', { instructions: 'Read\n  it.' }), 'Read it.'],
  [agent('a', {}), 'Instructions are not set.'],
  [
    { id: 'r', type: 'human_review', choices: [{ label: 'Yes' }, { value: 'no' }, { to: 'a' }] },
    'Review choices: Yes, no',
  ],
  [
    { id: 'r', type: 'human_review', response_mode: 'required', question: 'Why?', choices: [] },
    'Why?',
  ],
  [{ id: 'e', type: 'end', outcome: 'sent' }, 'Workflow outcome: sent'],
])('says what %j does', (node, intent) => {
  expect(workflowNodeIntent(node)).toBe(intent)
})

const scheduled = (cadence?: WorkflowCadence) =>
  workflowTriggerIntent({ id: 'start', type: 'schedule', cadence })
const repeated = (recurrence: WorkflowRecurrence, timezone?: string) =>
  scheduled({ kind: 'recurring', timezone, recurrence })

// The two lists are matched by position, so a new case needs its text at the same place. Weekdays
// 3, 0, 3, 9 become "Mon, Thu": sorted, without the repeat and the day that does not exist. Hour
// 24 drops the time. "Nowhere" is no time zone, so the instant appears as it was written, which
// also keeps the expected text free of the machine's locale.
it('says when a workflow runs, and what is still missing', () => {
  expect([
    scheduled(),
    scheduled({ kind: 'one_shot', timezone: 'Europe/Lisbon' }),
    scheduled({ kind: 'one_shot', when: '2027-01-04T08:00:00Z', timezone: 'Nowhere' }),
    scheduled({ kind: 'recurring', timezone: 'Europe/Lisbon' }),
    repeated({ type: 'interval', value: 15, unit: 'minutes' }),
    repeated({ type: 'interval', value: 0, unit: 'hours' }, 'Europe/Lisbon'),
    repeated({ type: 'daily', hour: 8, minute: 0 }, 'Europe/Lisbon'),
    repeated({ type: 'weekly', weekdays: [3, 0, 3, 9], hour: 24, minute: 0 }),
    repeated({ type: 'weekly', weekdays: [], hour: 9, minute: 30 }),
    repeated({}),
  ]).toEqual([
    'Schedule cadence is not configured.',
    'One-time schedule; run time is not set.',
    'One-time schedule: 2027-01-04T08:00:00Z · Nowhere',
    'Recurring schedule; cadence is not set.',
    'Every 15 minutes',
    'Recurring interval; cadence is not set. · Europe/Lisbon',
    'Daily at 08:00 · Europe/Lisbon',
    'Weekly on Mon, Thu',
    'Weekly at 09:30',
    'Recurring schedule.',
  ])
})
