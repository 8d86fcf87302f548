/*
 * Folds the events of a builder chat into the rows that are drawn and a few facts about the chat
 * as a whole. `addEvents` runs them one by one through `addEvent`, which returns a new timeline
 * instead of changing the old one. Chunks of an answer meet in one row by their segment id, and
 * events of a tool call by their call id, while messages, diffs, checks and errors are appended. A
 * job status outside `RUNNING` closes what is still open, so the events have to come in their
 * order.
 */
import {
  addPiece,
  type AnswerText,
  NO_ANSWER,
  type StepState,
  wholeText,
} from '@renderer/features/builder'
import type { StreamingText } from '@renderer/features/markdown'
import type { BuilderV2Event } from '@renderer/services/loomwell/agentBuilder/events'
import type { DraftChange } from '@renderer/services/loomwell/agentBuilder/draftChanges'

/**
 * Leaving out 'unknown' here makes `addEvent` deal with such events before its switch.
 */
type KnownType = Exclude<BuilderV2Event['type'], 'unknown'>
type EventOf<Type extends KnownType> = Extract<BuilderV2Event, { type: Type }>
type PayloadOf<Type extends KnownType> = EventOf<Type>['payload']

export interface ToolRow {
  readonly kind: 'tool'
  readonly id: string
  readonly callId: string
  readonly operation: PayloadOf<'tool_activity'>['operation']
  readonly subject: string | null
  readonly state: StepState
  /** The call was seen from its beginning, so what follows changes this row. */
  readonly wasStarted: boolean
}

interface AnswerRow {
  readonly kind: 'answer'
  readonly id: string
  /** A text that is still coming, or the whole one. */
  readonly text: string | StreamingText
  /**
   * What the next chunk is joined to. Once `text` is a plain string this is back to `NO_ANSWER`,
   * and the row takes no more chunks.
   */
  readonly pieces: AnswerText
}

/** One entry of the chat as it is drawn. */
export type TimelineRow =
  | { readonly kind: 'request'; readonly id: string; readonly text: string }
  | AnswerRow
  | ToolRow
  | {
      readonly kind: 'changes'
      readonly id: string
      readonly selector: string
      readonly version: number
      readonly operation: string
      readonly changes: readonly DraftChange[]
    }
  | ({ readonly kind: 'validation'; readonly id: string } & PayloadOf<'validation'>)
  | ({ readonly kind: 'commit'; readonly id: string } & PayloadOf<'commit_activity'>)
  | ({ readonly kind: 'repair'; readonly id: string } & PayloadOf<'repair_status'>)
  | ({ readonly kind: 'error'; readonly id: string } & PayloadOf<'error'>)
  | { readonly kind: 'end'; readonly id: string; readonly status: string }

export interface Timeline {
  readonly rows: readonly TimelineRow[]
  /** The status of the newest job; null before the first one. */
  readonly jobStatus: string | null
  /** Once it was, a chat never takes messages again. */
  readonly isArchived: boolean
  /** Something was said or done. */
  readonly hasContent: boolean
  readonly firstRequestAt: string | null
}

export const EMPTY_TIMELINE: Timeline = {
  rows: [],
  jobStatus: null,
  isArchived: false,
  hasContent: false,
  firstRequestAt: null,
}

/**
 * A job that was asked to stop still counts as working: its answers and tool rows stay open until
 * another status arrives.
 */
const RUNNING = ['queued', 'running', 'stop_requested']

export const isWorking = ({ jobStatus }: Timeline): boolean =>
  jobStatus !== null && RUNNING.includes(jobStatus)

/** Takes the events of a chat in their order. Rows that they don't touch stay the same objects. */
export const addEvents = (timeline: Timeline, events: readonly BuilderV2Event[]): Timeline =>
  events.reduce(addEvent, timeline)

function addEvent(timeline: Timeline, event: BuilderV2Event): Timeline {
  // Returns before `hasContent` is set, so a chat that has only had status events still counts as
  // empty. A later status doesn't undo the archiving.
  if (event.type === 'chat_status') {
    const isArchived = timeline.isArchived || event.payload.status === 'archived'
    return { ...timeline, isArchived }
  }
  const next = { ...timeline, hasContent: true }
  // Counts as content, but adds no row.
  if (event.type === 'unknown') return next
  const { rows } = timeline
  const { id } = event
  const append = (row: TimelineRow): Timeline => ({ ...next, rows: [...rows, row] })
  switch (event.type) {
    case 'user_message':
      // `??` keeps the time of the first message: after requests at 10:00 and 10:05 it is still
      // 10:00.
      return {
        ...append({ kind: 'request', id, text: event.payload.text }),
        firstRequestAt: timeline.firstRequestAt ?? event.at,
      }
    case 'job_status':
      return addJobStatus(next, event)
    case 'assistant_chunk':
      return { ...next, rows: addChunk(rows, event.payload) }
    case 'assistant_segment':
      // Ends this one segment; others go on. The id has to be built as in `addChunk`, or no row
      // matches.
      return { ...next, rows: endAnswers(rows, `assistant-${event.payload.segment_id}`) }
    case 'tool_activity':
      return { ...next, rows: addToolActivity(rows, event) }
    case 'draft_diff': {
      const { selector, draft_version: version, operation, changes } = event.payload
      return append({ kind: 'changes', id, selector, version, operation, changes })
    }
    case 'validation':
      // The payload is spread first, here and below, so that `kind` and `id` of the row win over
      // payload fields of the same name.
      return append({ ...event.payload, kind: 'validation', id })
    case 'commit_activity':
      return append({ ...event.payload, kind: 'commit', id })
    case 'repair_status':
      return append({ ...event.payload, kind: 'repair', id })
    case 'error':
      return append({ ...event.payload, kind: 'error', id })
  }
}

function addJobStatus(timeline: Timeline, { id, payload }: EventOf<'job_status'>): Timeline {
  const { status } = payload
  const next = { ...timeline, jobStatus: status }
  if (isWorking(next)) return next
  // Nothing more comes from this job: open answers keep the text they have, and running tools
  // become 'stopped'. Rows that are done or failed keep their state.
  const rows = endAnswers(timeline.rows).map((row): TimelineRow =>
    row.kind === 'tool' && row.state === 'running' ? { ...row, state: 'stopped' } : row,
  )
  return { ...next, rows: [...rows, { kind: 'end', id, status }] }
}

/** An answer stands where its first piece does. */
function addChunk(rows: readonly TimelineRow[], chunk: PayloadOf<'assistant_chunk'>) {
  const id = `assistant-${chunk.segment_id}`
  // Without such a row the index is -1 and `rows[-1]` is undefined, which below means a new
  // answer.
  const place = rows.findLastIndex((row) => row.id === id)
  const before = rows[place]
  // A chunk that comes after its answer was ended is dropped; otherwise it would replace the whole
  // text with a new beginning.
  if (before && (before.kind !== 'answer' || typeof before.text === 'string')) return rows
  const pieces = addPiece(before?.pieces ?? NO_ANSWER, chunk)
  const row: AnswerRow = { kind: 'answer', id, text: pieces.text, pieces }
  return before ? rows.with(place, row) : [...rows, row]
}

/** No more of an answer comes; without an id none of any. */
const endAnswers = (rows: readonly TimelineRow[], id?: string): readonly TimelineRow[] =>
  rows.map((row) =>
    row.kind === 'answer' && typeof row.text !== 'string' && (!id || row.id === id)
      ? { ...row, text: wholeText(row.pieces), pieces: NO_ANSWER }
      : row,
  )

/** A call stands where its newest event does. */
function addToolActivity(
  rows: readonly TimelineRow[],
  { id, payload }: EventOf<'tool_activity'>,
): readonly TimelineRow[] {
  const { call_id: callId, operation, subject, state, code } = payload
  // The code outweighs the state: a 'started' event with a code other than 'ok' is a failed step,
  // not a running one.
  const hasFailed = state === 'failed' || (code !== null && code !== 'ok')
  const stepState = hasFailed ? 'failed' : state === 'started' ? 'running' : 'done'
  const before = rows.find(
    (row): row is ToolRow => row.kind === 'tool' && row.callId === callId && row.wasStarted,
  )
  // The row moves to the end but keeps the id, operation and subject of its first event; only the
  // state is new.
  if (before) return [...rows.filter((row) => row !== before), { ...before, state: stepState }]
  // False for a call whose beginning wasn't seen. Later events of it then don't find this row, and
  // each adds its own.
  const wasStarted = state === 'started'
  const row: ToolRow = {
    kind: 'tool',
    id,
    callId,
    operation,
    subject,
    state: stepState,
    wasStarted,
  }
  return [...rows, row]
}
