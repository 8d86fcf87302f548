/*
 * Checks how Builder events and stored messages become the rows of the chat, and how the events of
 * one job become its steps. Small makers build the events as tuples of type and payload, which
 * `addEvents` or `jobWork` then takes without any deployment.
 */
import { expect, it } from 'vitest'
import type {
  WorkflowBuilderEvent,
  WorkflowBuilderMessage,
} from '@renderer/services/loomwell/workflows/builderApi'
import { addEvents, comingRows, EMPTY, messageRows, withHistory } from './conversation'
import { jobWork } from './jobWork'

type Step = [type: string, payload: Record<string, unknown>]

/**
 * Numbers start at 1 and times at 0, one second apart: the third event has `seq` 3 and lies at
 * 2000 ms.
 */
const eventsOf = (...steps: Step[]): WorkflowBuilderEvent[] =>
  steps.map(([type, payload], index) => ({
    v: 1,
    seq: index + 1,
    workflow_id: 'w',
    chat_id: 'c',
    job_id: 'job',
    type,
    payload,
    at: new Date(index * 1000).toISOString(),
  }))
const message = (
  id: string,
  role: WorkflowBuilderMessage['role'],
  content = id,
): WorkflowBuilderMessage => ({ id, sequence: 1, role, content, created_at: '' })

const asked: Step = ['user_message', { message_id: 'q', text: 'Weekly' }]
const job = (status: string): Step => ['job_status', { status }]
/**
 * It carries no index, so `addChunk` numbers the pieces as they come: `Do` is 0, `ne.` is 1.
 */
const chunk = (segment_id: string, text: string): Step => ['assistant_chunk', { segment_id, text }]
const stored = (segment_id: string): Step => ['assistant_segment', { segment_id }]

it('keeps the place of an answer from its first word until it is stored', () => {
  const before = [message('old q', 'user'), message('old a', 'builder')]
  const known = { ...EMPTY, messages: before, segments: [{ id: 'x', jobId: null }] }
  const steps: Step[] = [asked, job('running'), chunk('s', 'Do'), chunk('s', 'ne.')]
  const coming = addEvents(known, eventsOf(...steps))
  const ended = addEvents(known, eventsOf(...steps, stored('s'), job('succeeded')))
  const whole = withHistory(
    ended,
    [message('q', 'user', 'Weekly'), message('a', 'builder', 'Done.')],
    ended.messages,
  )
  // The same conversation at three moments: while the answer streams, when its job has ended, and
  // when the history has brought it as message `a`.
  const keys = [coming, ended, whole].map((talk) =>
    [...messageRows(talk), ...comingRows(talk.coming)].map(({ key }) => key),
  )
  // `old a` is the newest stored answer, so it takes the last segment, `x`. Later `a` takes `s`
  // and `x` moves one back with `old a`; equal keys show that no row is replaced.
  expect(keys[0]).toEqual(['old q', 'answer x', 'q', 'job', 'answer s'])
  expect(keys[1]).toEqual(keys[0])
  expect(keys[2]).toEqual(keys[0])
})

it('shows the work of a job that ended without an answer', () => {
  const events = eventsOf(asked, job('failed'))
  const next = eventsOf(['user_message', { message_id: 'again', text: 'Again' }], job('running'))
  // `eventsOf` starts at 1 again, so the second job is moved behind the two events of the first.
  const later = next.map((event) => ({ ...event, seq: event.seq + 2, job_id: 'next' }))
  const rows = messageRows(addEvents(EMPTY, [...events, ...later]))
  expect(rows.map(({ key }) => key)).toEqual(['q', 'job', 'again', 'next'])
})

it('leaves nothing of a conversation that was cleared', () => {
  const events = eventsOf(asked, job('succeeded'), ['chat_status', { cleared: true }])
  expect(addEvents(EMPTY, events)).toEqual(EMPTY)
})

it('tells each call once, and none as running when its job is over', () => {
  const call = (call_id: string, state: string): Step => [
    'tool_activity',
    { call_id, state, operation: 'read_workflow' },
  ]
  const steps = [job('running'), call('a', 'started'), call('a', 'completed'), call('b', 'started')]
  const work = jobWork(eventsOf(...steps, job('stopped')))
  expect(work.steps.map(({ state, text }) => [text, state])).toEqual([
    ['Read workflow', 'done'],
    ['Read workflow', 'stopped'],
  ])
  expect(work.ending?.text).toBe('Stopped.')
  // Five events span 0 to 4000 ms. The duration of a finished job comes from them, not from the
  // time passed in.
  expect(work.durationMs(0)).toBe(4000)
})
