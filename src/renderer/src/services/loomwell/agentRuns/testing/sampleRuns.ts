/*
 * Builds the runs, events, pages and stream frames that tests feed to the checks and followers.
 * The builders nest: pages and replayed frames take their events from one builder, and live frames
 * are made from replayed ones. Where a builder accepts changes, they are spread last and
 * shallowly, so a changed member replaces the default whole, nested objects included. Nothing is
 * checked here, which lets a test make a record unsound on purpose.
 */
import type { JsonRecord } from '@shared/json/records'

/** Sound records as a deployment sends them, for tests to bend. */
export const uuid = (digit: number | string): string =>
  `${String(digit).repeat(8)}-0000-4000-8000-000000000000`

/**
 * The argument of uuid must be a single hex digit: it is repeated eight times to fill the first
 * group, so 10 would make that group sixteen characters long.
 */
export const RUN = uuid(1)
export const OTHER_RUN = uuid(2)
export const CONVERSATION = uuid('c')
/**
 * Already in UTC with milliseconds, so canonicalizing leaves it as it is.
 */
export const TIME = '2026-01-05T09:00:00.000Z'

/**
 * A change of status may need a second change: succeeded requires a delegated_result, failed and
 * timed_out require a delegated_error, and other statuses require both to be null.
 */
export const run = (changes: JsonRecord = {}): JsonRecord => ({
  id: RUN,
  conversation_id: CONVERSATION,
  parent_turn_id: uuid(7),
  parent_generation: 0,
  launch_order: 1,
  alias: 'Ada',
  alias_catalogue_version: 1,
  agent_selector: 'researcher',
  agent_definition_id: null,
  agent_name: 'Researcher',
  agent_deleted: false,
  identity_color_key: 'teal',
  identity_palette_version: 1,
  status: 'running',
  task: 'Compare the two offers',
  requested_scope: { space_ids: [uuid(5)], access: 'read_only' },
  effective_scope: { space_ids: [], access: 'read_only' },
  model: { provider: 'house', model: 'large' },
  thinking: { level: 'medium' },
  delegated_result: null,
  delegated_error: null,
  event_seq: 0,
  output_seq: 0,
  working_list_cleared_at: null,
  parent_active: true,
  created_at: TIME,
  updated_at: TIME,
  completed_at: null,
  artifacts: [],
  document_diffs: [],
  ...changes,
})

/**
 * Holds exactly the members that the status summary allows; a further member of a full run, such
 * as task, would make it unsound.
 */
const summary = (changes: JsonRecord = {}): JsonRecord => ({
  id: RUN,
  parent_turn_id: uuid(7),
  parent_generation: 0,
  launch_order: 1,
  alias: 'Ada',
  alias_catalogue_version: 1,
  agent_name: 'Researcher',
  identity_color_key: 'teal',
  identity_palette_version: 1,
  status: 'running',
  working_list_cleared_at: null,
  parent_active: true,
  event_high_water: 0,
  updated_at: TIME,
  ...changes,
})

/**
 * Every event has the same id unless changed, so tests tell events apart by event_seq and the data
 * derived from it. A test that changes the kind usually has to change data as well, since the two
 * are judged together.
 */
export const event = (seq: number, changes: JsonRecord = {}): JsonRecord => ({
  id: uuid(9),
  run_id: RUN,
  event_seq: seq,
  kind: 'output_delta',
  data: { delta: `piece ${seq}`, output_seq: seq },
  created_at: TIME,
  ...changes,
})

/**
 * The page starts after the first number and includes the second: page(10, 13, 15) holds events
 * 11, 12 and 13, continues after 13 and has more. Without a high water it is the last page.
 */
export const page = (after: number, until: number, highWater = until): JsonRecord => ({
  run_id: RUN,
  after_seq: after,
  high_water: highWater,
  items: Array.from({ length: until - after }, (_, index) => event(after + index + 1)),
  next_after_seq: until,
  has_more: until < highWater,
})

const frame = (type: string, members: JsonRecord): JsonRecord => ({ v: 1, type, ...members })

/**
 * A changed run_id goes into both the frame and its event, so that the two still agree.
 */
export const replayed = (seq: number, highWater: number, changes?: JsonRecord): JsonRecord =>
  frame('agent_run_event', {
    run_id: changes?.run_id ?? RUN,
    replay_high_water: highWater,
    phase: 'replay',
    event: event(seq, changes),
  })

/**
 * The 0 is only passed to satisfy replayed and is overwritten: a live event has no replay high
 * water.
 */
export const live = (seq: number, changes?: JsonRecord): JsonRecord => ({
  ...replayed(seq, 0, changes),
  replay_high_water: null,
  phase: 'live',
})

/**
 * The terminal flag does not follow from status, so a test for an ended run has to change both.
 */
export const streamEnd = (lastSeq: number, changes: JsonRecord = {}): JsonRecord =>
  frame('agent_run_stream_end', {
    run_id: RUN,
    replay_high_water: lastSeq,
    last_seq: lastSeq,
    terminal: false,
    status: 'running',
    ...changes,
  })

/** With a high water the status is replayed, without one it is live. */
export const status = (seq: number, highWater: number | null = null): JsonRecord =>
  frame('agent_run_conversation_status', {
    conversation_id: CONVERSATION,
    status_seq: seq,
    phase: highWater === null ? 'live' : 'replay',
    status_high_water: highWater,
    run: summary(),
  })

export const statusEnd = (lastSeq: number): JsonRecord =>
  frame('agent_run_conversation_status_end', {
    conversation_id: CONVERSATION,
    status_high_water: lastSeq,
    last_status_seq: lastSeq,
  })

/**
 * By default events 5 and 6 are missing: 5 was expected, 7 came, and the replay runs to 9.
 */
export const gap = (changes: JsonRecord = {}): JsonRecord =>
  frame('agent_run_gap', {
    run_id: RUN,
    phase: 'replay',
    replay_high_water: 9,
    expected_seq: 5,
    received_seq: 7,
    reason: 'non_contiguous_event',
    ...changes,
  })

export const runError = (changes: JsonRecord = {}): JsonRecord =>
  frame('agent_run_error', {
    code: 'overloaded',
    message: 'Too many followers',
    request_id: null,
    run_id: null,
    ...changes,
  })

/** Acknowledges runs as [run id, after, high water]. */
export const ack = (
  requestId: string,
  runs: readonly (readonly [string, number, number])[],
  changes: JsonRecord = {},
): JsonRecord =>
  frame('agent_run_subscribe_ack', {
    request_id: requestId,
    mode: 'conversation',
    conversation_id: CONVERSATION,
    conversation_status_high_water: 0,
    runs: runs.map(([run_id, after_seq, replay_high_water]) => ({
      run_id,
      after_seq,
      replay_high_water,
    })),
    ...changes,
  })
