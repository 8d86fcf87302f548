/*
 * Judges raw socket values and admits those that are complete frames of version 1. A frame kind
 * has a check of its exact members, often joined by a rule between them, and `isAgentRunFrame`
 * picks the check by `type`. `AgentRunFrame` is derived from these checks, so changing a check
 * also changes the type the reducer works with. `parseWireFrame` answers null for anything else
 * and brings the timestamps of an admitted frame into one form.
 */
import { isRfc4122Uuid } from '@shared/ids/uuid'
import {
  byMember,
  exactly,
  filledText,
  flag,
  isNull,
  listOf,
  nullable,
  oneOf,
  where,
  wholeNumber,
  type Checked,
} from '@shared/json/checks'
import { isAgentRunEvent } from './events'
import { isAgentRun, statusSummary, isTerminalRunStatus, runStatus } from './runRecords'
import { canonicalizeTimestamps } from './timestamps'

const RESYNC_REASONS = [
  'queue_overflow',
  'replay_unavailable',
  'sequence_invariant_failed',
  'scope_changed',
] as const
const GAP_REASONS = ['non_contiguous_event', 'cursor_ahead', 'replay_page_limit'] as const
const SAFE_ERROR_CODES = [
  'unauthorized',
  'invalid_request',
  'not_found',
  'overloaded',
  'internal_error',
] as const

/**
 * The members common to all frame kinds. `type` keeps its literal, so `byMember` and the derived
 * union can tell the kinds apart.
 */
const frame = <const Type extends string>(type: Type) => ({ v: oneOf([1]), type: oneOf([type]) })
const phase = oneOf(['replay', 'live'])

/**
 * The run is named twice, on the frame and in its event, and both must agree; otherwise an event
 * could be counted toward another run's cursor.
 */
const runEvent = where(
  exactly({
    ...frame('agent_run_event'),
    run_id: isRfc4122Uuid,
    replay_high_water: nullable(wholeNumber()),
    phase,
    event: isAgentRunEvent,
  }),
  ({ run_id, replay_high_water, phase, event }) =>
    event.run_id === run_id && fitsPhase(phase, event.event_seq, replay_high_water),
)

/**
 * The snapshot must show the run exactly at the end of the window, so 3 with a window of 3 passes
 * and 2 does not.
 */
const snapshot = where(
  exactly({
    ...frame('agent_run_snapshot'),
    run_id: isRfc4122Uuid,
    after_seq: wholeNumber(),
    replay_high_water: wholeNumber(),
    run: isAgentRun,
  }),
  ({ run_id, replay_high_water, run }) => run.id === run_id && run.event_seq === replay_high_water,
)

/**
 * `terminal` repeats what `status` implies and may not contradict it: a queued run's replay may
 * end, but not as terminal.
 */
const streamEnd = where(
  exactly({
    ...frame('agent_run_stream_end'),
    run_id: isRfc4122Uuid,
    replay_high_water: wholeNumber(),
    last_seq: wholeNumber(),
    terminal: flag,
    status: runStatus,
  }),
  (end) =>
    end.last_seq === end.replay_high_water && end.terminal === isTerminalRunStatus(end.status),
)

const conversationStatus = where(
  exactly({
    ...frame('agent_run_conversation_status'),
    conversation_id: isRfc4122Uuid,
    status_seq: wholeNumber(1),
    phase,
    status_high_water: nullable(wholeNumber()),
    run: statusSummary,
  }),
  ({ phase, status_seq, status_high_water }) => fitsPhase(phase, status_seq, status_high_water),
)

const conversationStatusEnd = where(
  exactly({
    ...frame('agent_run_conversation_status_end'),
    conversation_id: isRfc4122Uuid,
    status_high_water: wholeNumber(),
    last_status_seq: wholeNumber(),
  }),
  (end) => end.last_status_seq === end.status_high_water,
)

const gap = where(
  exactly({
    ...frame('agent_run_gap'),
    run_id: isRfc4122Uuid,
    phase,
    replay_high_water: wholeNumber(),
    expected_seq: wholeNumber(1),
    received_seq: wholeNumber(1),
    reason: oneOf(GAP_REASONS),
  }),
  ({ phase, reason, expected_seq: expected, received_seq: received, replay_high_water: end }) => {
    // A live gap is held only to its window: received 10 with a window of 9 is refused.
    if (phase === 'live') return received <= end
    // For a cursor ahead, expected 5 and received 5 pass even with a window of 4. Otherwise events
    // must really be missing inside the window: expected 3 and received 5 pass with a window of 9,
    // expected 5 and received 5 do not.
    return reason === 'cursor_ahead' ? received >= expected : expected < received && received <= end
  },
)

/**
 * The scope decides which id is filled; the other must be null, so the reducer can rely on the id
 * it needs.
 */
const resync = byMember('scope', {
  run: exactly({
    ...frame('agent_run_resync'),
    scope: oneOf(['run']),
    run_id: isRfc4122Uuid,
    conversation_id: isNull,
    reason: oneOf(RESYNC_REASONS),
  }),
  conversation_status: exactly({
    ...frame('agent_run_resync'),
    scope: oneOf(['conversation_status']),
    run_id: isNull,
    conversation_id: isRfc4122Uuid,
    reason: oneOf(RESYNC_REASONS),
  }),
})

const streamError = where(
  exactly({
    ...frame('agent_run_error'),
    code: oneOf(SAFE_ERROR_CODES),
    message: filledText,
    request_id: nullable(isRfc4122Uuid),
    run_id: nullable(isRfc4122Uuid),
  }),
  ({ code, run_id }) => run_id === null || code === 'not_found',
)

/**
 * A repeated run makes the set smaller than the list. An empty list passes, as for a conversation
 * without followed runs.
 */
const acknowledgedRuns = where(
  listOf(
    exactly({
      run_id: isRfc4122Uuid,
      after_seq: wholeNumber(),
      replay_high_water: wholeNumber(),
    }),
  ),
  (runs) => new Set(runs.map((run) => run.run_id)).size === runs.length,
)

const subscribeAck = byMember('mode', {
  conversation: exactly({
    ...frame('agent_run_subscribe_ack'),
    request_id: isRfc4122Uuid,
    mode: oneOf(['conversation']),
    conversation_id: isRfc4122Uuid,
    conversation_status_high_water: wholeNumber(),
    runs: acknowledgedRuns,
  }),
  owner: exactly({
    ...frame('agent_run_subscribe_ack'),
    request_id: isRfc4122Uuid,
    mode: oneOf(['owner']),
    conversation_id: isNull,
    conversation_status_high_water: isNull,
    runs: acknowledgedRuns,
  }),
})

const isAgentRunFrame = byMember('type', {
  agent_run_event: runEvent,
  agent_run_snapshot: snapshot,
  agent_run_stream_end: streamEnd,
  agent_run_conversation_status: conversationStatus,
  agent_run_conversation_status_end: conversationStatusEnd,
  agent_run_gap: gap,
  agent_run_resync: resync,
  agent_run_error: streamError,
  agent_run_subscribe_ack: subscribeAck,
})

/** What a deployment says about agent runs on its sockets, version 1. */
export type AgentRunFrame = Checked<typeof isAgentRunFrame>
export type AgentRunFrameOf<Type extends AgentRunFrame['type']> = Extract<
  AgentRunFrame,
  { type: Type }
>

/** Admits a frame only whole; nothing of it is repaired or left out. */
export const parseWireFrame = (value: unknown): AgentRunFrame | null =>
  isAgentRunFrame(value) ? canonicalizeTimestamps(value) : null

/** A replayed number lies within its replay's window; what happens live has none. */
function fitsPhase(phase: 'replay' | 'live', seq: number, highWater: number | null): boolean {
  // A live frame with a window of 0 fails, since 0 is not null; a replayed 5 fails against a
  // window of 4.
  return phase === 'live' ? highWater === null : highWater !== null && seq <= highWater
}
