/*
 * Checks what a client asks to follow and then serves it in a fixed order: an acknowledgement, the
 * missed events of each run, the missed statuses of the conversation, and then whatever happens
 * live. Positions are counts, so a client that has seen n events asks for those after n. A
 * position ahead of the server's own leads to a resync frame and one too far behind to a gap
 * frame, both in place of the events. Live frames differ from replayed ones by their phase and by
 * a high water of null.
 */
import { z } from 'zod'
import type { Person } from '../data/people.ts'
import { isFinished, type Run, type RunEvent, type RunStore } from '../data/runs.ts'
import { ApiError } from '../http/errors.ts'
import type { RunStatusFeed, StatusEntry } from './agentRunStatusFeed.ts'

/** Longer gaps are read over REST. */
const MAX_REPLAY = 500

const uuid = z.uuid()
const seq = z.int().nonnegative()
/**
 * At most 50 runs, each with its own position. Naming a run twice would give it two positions, and
 * the set would then be smaller than the list.
 */
const subscriptions = z
  .array(z.strictObject({ run_id: uuid, after_seq: seq }))
  .max(50)
  .refine(
    (asked) => new Set(asked.map(({ run_id }) => run_id)).size === asked.length,
    'Each run may be named once',
  )
const common = { v: z.literal(1), type: z.literal('agent_run_subscribe'), request_id: uuid }

/**
 * Follows a conversation's statuses and, if the client likes, some of its runs; the list of runs
 * may be empty.
 */
const conversationRuns = z.strictObject({
  ...common,
  mode: z.literal('conversation'),
  conversation_id: uuid,
  after_status_seq: seq,
  subscriptions,
})
/**
 * Follows runs without a conversation. There is then no status log to stand in, so both fields
 * must be null and at least one run must be named.
 */
const ownRuns = z.strictObject({
  ...common,
  mode: z.literal('owner'),
  conversation_id: z.null(),
  after_status_seq: z.null(),
  subscriptions: subscriptions.min(1),
})

/** Which runs a client follows, and where it stands. */
export const runRequest = z.discriminatedUnion('mode', [conversationRuns, ownRuns])
export type RunRequest = z.output<typeof runRequest>

export type RunFrame = { v: 1; type: string } & Record<string, unknown>

export interface RunSources {
  runs: RunStore
  statuses: RunStatusFeed
  /** Refuses conversations of other people. */
  conversation(id: string, user: Person): unknown
}

/**
 * The ids are null unless `members` names them, as it is spread last.
 */
export const runError = (code: string, message: string, members = {}): RunFrame => ({
  v: 1,
  type: 'agent_run_error',
  code,
  message,
  request_id: null,
  run_id: null,
  ...members,
})

/**
 * Acknowledges the request, replays what the client has missed, and goes on with what happens. Returns
 * what ends the subscription.
 */
export function followRuns(
  request: RunRequest,
  user: Person,
  { runs, statuses, conversation }: RunSources,
  send: (frame: RunFrame) => void,
): () => void {
  const { conversation_id, request_id } = request
  // Answers a refusal with an error frame and returns a function that does nothing, so the caller
  // can end the subscription in the same way as a real one. Errors of another kind are thrown on.
  const refused = (error: unknown, run_id: string | null) => {
    if (!(error instanceof ApiError)) throw error
    send(runError('not_found', error.message, { request_id, run_id }))
    return () => undefined
  }
  try {
    if (conversation_id !== null) conversation(conversation_id, user)
  } catch (error) {
    return refused(error, null)
  }
  // All runs are looked up before anything is sent, so one that is refused turns down the whole
  // request and no acknowledgement goes out first.
  const followed: { run: Run; after: number }[] = []
  for (const { run_id, after_seq } of request.subscriptions) {
    try {
      followed.push({ run: runs.run(run_id, user), after: after_seq })
    } catch (error) {
      return refused(error, run_id)
    }
  }

  const log = conversation_id === null ? null : statuses.entries(conversation_id)
  const afterStatus = request.after_status_seq ?? 0
  // The high waters never lie below what the client named: a client at 12 with a log of 9 reads 12
  // here, and the replay then tells it to start over.
  send({
    v: 1,
    type: 'agent_run_subscribe_ack',
    request_id,
    mode: request.mode,
    conversation_id,
    conversation_status_high_water: log && Math.max(log.length, afterStatus),
    runs: followed.map(({ run, after }) => ({
      run_id: run.id,
      after_seq: after,
      replay_high_water: Math.max(after, run.event_seq),
    })),
  })
  // There is no await between the replay and the listeners below, so no event from elsewhere can
  // slip in between and be missed or sent twice.
  for (const { run, after } of followed) replayRun(run, runs.events(run.id), after, send)
  if (conversation_id !== null && log) replayStatuses(conversation_id, log, afterStatus, send)

  const ids = new Set(followed.map(({ run }) => run.id))
  const stopEvents = runs.onEvent((run, event) => {
    if (ids.has(run.id)) send(eventFrame(event, null))
  })
  // In owner mode the conversation is null, which no entry matches, so no statuses are sent.
  const stopStatuses = statuses.onEntry((entry) => {
    if (entry.conversation_id === conversation_id) send(statusFrame(entry, null))
  })
  const stopResyncs = runs.onResync(({ id: run_id }) => {
    const what = { scope: 'run', run_id, conversation_id: null }
    // The later `reason` replaces the one that `startOver` sets.
    if (ids.has(run_id)) send({ ...startOver(what), reason: 'queue_overflow' })
  })
  return () => {
    stopEvents()
    stopResyncs()
    stopStatuses()
  }
}

function replayRun(
  run: Run,
  events: readonly RunEvent[],
  after: number,
  send: (frame: RunFrame) => void,
) {
  const end = run.event_seq
  const window = { run_id: run.id, replay_high_water: end }
  // A client ahead of the run gets only this frame, without a snapshot or an end. One that stands
  // exactly at the end gets both, with no events between.
  if (after > end) return send(startOver({ scope: 'run', run_id: run.id, conversation_id: null }))
  send({ v: 1, type: 'agent_run_snapshot', ...window, after_seq: after, run: { ...run } })
  // After 20 with an end of 520 all 500 events are replayed. With an end of 521 the client gets a
  // gap that expects 21, and no events.
  if (end - after > MAX_REPLAY) {
    const gap = { expected_seq: after + 1, received_seq: end, reason: 'replay_page_limit' }
    send({ v: 1, type: 'agent_run_gap', ...window, phase: 'replay', ...gap })
  } else {
    // Relies on event n standing at index n - 1, so slicing at the client's position starts with
    // the first one it has missed.
    for (const event of events.slice(after)) send(eventFrame(event, end))
  }
  const terminal = isFinished(run.status)
  send({
    v: 1,
    type: 'agent_run_stream_end',
    ...window,
    last_seq: end,
    terminal,
    status: run.status,
  })
}

function replayStatuses(
  conversation_id: string,
  log: readonly StatusEntry[],
  after: number,
  send: (frame: RunFrame) => void,
) {
  const end = log.length
  if (after > end) {
    return send(startOver({ scope: 'conversation_status', run_id: null, conversation_id }))
  }
  // Statuses are replayed in full, however many there are; the page limit holds for events of runs
  // only.
  for (const entry of log.slice(after)) send(statusFrame(entry, end))
  const window = { status_high_water: end, last_status_seq: end }
  send({ v: 1, type: 'agent_run_conversation_status_end', conversation_id, ...window })
}

/** The client knows more than this deployment, which has lost its memory since. */
const startOver = (what: Record<string, unknown>): RunFrame => ({
  v: 1,
  type: 'agent_run_resync',
  ...what,
  reason: 'replay_unavailable',
})

/** An event is replayed within a window, or happens live without one. */
const eventFrame = (event: RunEvent, replay_high_water: number | null): RunFrame => ({
  v: 1,
  type: 'agent_run_event',
  run_id: event.run_id,
  replay_high_water,
  phase: replay_high_water === null ? 'live' : 'replay',
  event,
})

const statusFrame = (entry: StatusEntry, status_high_water: number | null): RunFrame => ({
  v: 1,
  type: 'agent_run_conversation_status',
  ...entry,
  phase: status_high_water === null ? 'live' : 'replay',
  status_high_water,
})
