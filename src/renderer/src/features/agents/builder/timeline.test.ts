/*
 * Checks how events become timeline rows, with no deployment or socket involved. Small helpers
 * build pairs of type and payload, and `timelineOf` numbers them by position, parses them and adds
 * them to the empty timeline in one batch. The order of its arguments is therefore the order of
 * the events.
 */
import { expect, it } from 'vitest'
import { parseBuilderV2Event } from '@renderer/services/loomwell/agentBuilder/events'
import { builderEvent } from '@renderer/services/loomwell/agentBuilder/testing/builderRecords'
import { addEvents, EMPTY_TIMELINE, isWorking } from './timeline'

type Step = [type: string, payload: Record<string, unknown>]

const timelineOf = (...steps: Step[]) =>
  addEvents(
    EMPTY_TIMELINE,
    steps.flatMap(([type, payload], index) => {
      // The first step gets an id that ends in 000000000001, so ids are unique within a timeline
      // and the same on every run.
      const id = `aaaaaaaa-0000-7000-8000-${String(index + 1).padStart(12, '0')}`
      // A step for which the parser returns nothing is left out, so a payload has to keep to the
      // event's shape for its row to appear.
      return parseBuilderV2Event(builderEvent(index + 1, type, payload, { id })) ?? []
    }),
  )

const chunk = (segment_id: string, index: number, text: string): Step => [
  'assistant_chunk',
  { segment_id, index, text },
]
const segment = (segment_id: string): Step => [
  'assistant_segment',
  { segment_id, kind: 'final', state: 'completed' },
]
const tool = (call_id: string, state: string, code: string | null = null): Step => [
  'tool_activity',
  { call_id, operation: 'read_agent', state, subject: null, code, summary: null, resolves: false },
]
const job = (status: string): Step => [
  'job_status',
  { status, invocation: 'user', parent_job_id: null, terminal_at: null },
]
const archived: Step = ['chat_status', { status: 'archived', reason: null }]

it('keeps an answer where it began, and what came after its end out of it', () => {
  // Text is joined by index, not by arrival: "two " has index 1 and "One " index 0, which gives
  // "One two ". The row stays where its first piece came, ahead of the tool. Index 2 follows the
  // end of segment a and is dropped, while b has no end yet and keeps its text as an object.
  const { rows } = timelineOf(
    chunk('a', 1, 'two '),
    tool('x', 'completed'),
    chunk('a', 0, 'One '),
    chunk('b', 0, 'Still coming'),
    segment('a'),
    chunk('a', 2, 'late'),
  )
  expect(rows).toMatchObject([
    { id: 'assistant-a', text: 'One two ' },
    { kind: 'tool' },
    { id: 'assistant-b', text: { end: 'Still coming' } },
  ])
})

// The code matters as well as the state: 'completed' with 'not_found' shows as failed. Without a
// 'started' event, two outcomes under one call id stay two rows.
it.each<[string, Step[], string[]]>([
  ['that ended well', [tool('x', 'started'), tool('x', 'completed', 'ok')], ['done']],
  ['that found nothing', [tool('x', 'started'), tool('x', 'completed', 'not_found')], ['failed']],
  ['that failed without a code', [tool('x', 'started'), tool('x', 'failed')], ['failed']],
  ['that still runs', [tool('x', 'started')], ['running']],
  ['whose beginning is unknown', [tool('x', 'failed'), tool('x', 'completed')], ['failed', 'done']],
])('shows a call %s', (_, steps, states) => {
  const { rows } = timelineOf(...steps)
  expect(rows.map((row) => row.kind === 'tool' && row.state)).toEqual(states)
})

it('ends the answer of a job that was stopped, and moves a call to its newest event', () => {
  const before = timelineOf(job('running'), tool('x', 'started'), chunk('a', 0, 'Half'))
  expect(isWorking(before)).toBe(true)
  const after = timelineOf(
    job('running'),
    tool('x', 'started'),
    chunk('a', 0, 'Half'),
    tool('x', 'completed'),
    job('stopped'),
  )
  expect(isWorking(after)).toBe(false)
  // The call began before the answer but now stands after it, at the place of its 'completed'
  // event. The text is a plain string, although no segment event closed it, because the job has
  // stopped.
  expect(after.rows).toMatchObject([
    { text: 'Half' },
    { kind: 'tool', state: 'done' },
    { kind: 'end', status: 'stopped' },
  ])
})

it('takes no message once it was archived, whatever follows', () => {
  // The later 'active' does not undo the archive, and neither of the two status events counts as
  // content.
  const { hasContent, isArchived } = timelineOf(archived, [
    'chat_status',
    { status: 'active', reason: null },
  ])
  expect({ hasContent, isArchived }).toEqual({ hasContent: false, isArchived: true })
})
