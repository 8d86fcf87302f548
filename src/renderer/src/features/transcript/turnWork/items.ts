/*
 * Reads raw units of work into `TurnWorkItem`s, merges repeated reports and groups the result by
 * round. `normalizeItems` sends a list through `normalizeTurnWorkItem`, sorts it and merges by id
 * or by the key of a document read; `workItemsByRound` then joins reasoning for display. Both work
 * in order of sequence, so that a later report or piece meets the earlier one. An entry that
 * cannot be read is left out and does not fail the rest.
 */
import { isRecord, type JsonRecord } from '@shared/json/records'
import {
  boundedInteger,
  finiteNumber,
  integerField,
  safeChunkText,
  safeJoinableChunkText,
  safeText,
  safeTimestamp,
  stringField,
  wordKey,
} from '../activities/values'
import {
  normalizeActivity,
  normalizeCanonicalActivity,
  normalizeFileChanges,
} from '../activities/parseWorkActivity'
import type { TurnWorkItem, TurnWorkItemKind, TurnWorkRound, WorkDisplayState } from './records'

/**
 * Looked up by the result of `wordKey`, so `final-answer` finds `final_answer`. A kind without an
 * entry drops the item.
 */
const KINDS: ReadonlyMap<string, TurnWorkItemKind> = new Map(
  Object.entries<TurnWorkItemKind>({
    reasoning: 'reasoning_summary',
    reasoning_summary: 'reasoning_summary',
    thinking: 'reasoning_summary',
    assistant: 'assistant_text',
    assistant_text: 'assistant_text',
    answer: 'assistant_text',
    final_answer: 'assistant_text',
    activity: 'activity',
    tool_activity: 'activity',
    tool: 'activity',
    retry_status: 'retry_status',
    status: 'status',
    retry: 'status',
    wait: 'status',
    waiting: 'status',
    steering: 'steering',
    steer: 'steering',
  }),
)

const DISPLAY_STATES: ReadonlyMap<string, WorkDisplayState> = new Map(
  Object.entries<WorkDisplayState>({
    final: 'final',
    final_answer: 'final',
    preamble: 'preamble',
    intro: 'preamble',
    introduction: 'preamble',
  }),
)

/**
 * Marks the key of a document read; `normalizeItems` merges by key only where it finds this
 * prefix.
 */
const READ_KEY_PREFIX = 'native-read:'
const MAX_RETRY_SECONDS = 86_400

const normalizeWorkItemKind = (kind: unknown): TurnWorkItemKind | null =>
  KINDS.get(wordKey(kind)) ?? null

export const normalizeDisplayState = (state: unknown): WorkDisplayState =>
  DISPLAY_STATES.get(wordKey(state)) ?? 'pending'

function itemText(kind: TurnWorkItemKind, item: JsonRecord, payload: JsonRecord) {
  const text =
    payload.text ??
    payload.message ??
    item.text ??
    item.summary_text ??
    item.reasoning_summary_text ??
    item.message
  // Pieces of reasoning and answer are joined later and keep their outer blanks, while other text
  // is trimmed. Reasoning may also be blank as a whole, as the space between two words can arrive
  // alone.
  if (kind === 'reasoning_summary') return safeJoinableChunkText(text)
  return kind === 'assistant_text' ? safeChunkText(text) : safeText(text)
}

function itemActivity(item: JsonRecord, payload: JsonRecord | undefined) {
  // A payload of type `file_change` is itself the change, so it is wrapped as a list of one.
  const changes =
    item.file_changes ??
    item.fileChanges ??
    (payload && wordKey(payload.type) === 'file_change' ? [payload] : undefined)
  // The payload is tried first; if it yields no activity, the nested `activity` or else the item
  // itself is read.
  return {
    activity:
      (payload && normalizeCanonicalActivity(payload)) ??
      normalizeActivity(isRecord(item.activity) ? item.activity : item),
    fileChanges: normalizeFileChanges(changes),
  }
}

function itemDisplayState(kind: unknown, item: JsonRecord, payload: JsonRecord): WorkDisplayState {
  // Needs the kind as it was sent, because the normalized kind is `assistant_text` for all
  // answers. A `final_answer` marked `preamble` is still final.
  if (wordKey(kind) === 'final_answer') return 'final'
  return normalizeDisplayState(
    item.display_state ??
      item.displayState ??
      payload.display_state ??
      payload.displayState ??
      item.answer_kind ??
      item.classification,
  )
}

function itemRetry(item: JsonRecord, payload: JsonRecord) {
  const status = stringField(
    payload.status ?? item.status ?? item.retry_status ?? item.retryStatus,
  ).toLowerCase()
  // A delay beyond the limit is dropped, not shortened: 86401 is over 86400 and becomes undefined.
  const seconds = payload.retry_after_seconds ?? item.retry_after_seconds ?? item.retryAfterSeconds
  return {
    retryAfterSeconds: boundedInteger(seconds, 0, MAX_RETRY_SECONDS),
    retryStatus: status === 'retrying' || status === 'waiting' ? status : undefined,
  } as const
}

/** All reports of one document read share its key. */
function itemKey(item: JsonRecord, payload: JsonRecord | undefined): string | undefined {
  // A key that came with the item wins. Otherwise just the two read tools get one, made from the
  // call id: `c1` becomes `native-read:c1`.
  const key = safeText(item.idempotency_key ?? item.idempotencyKey, 500)
  if (key) return key
  const source = payload ?? (isRecord(item.activity) ? item.activity : item)
  const isRead = source.tool === 'readDocument' || source.tool === 'readDocumentByPath'
  const callId = isRead ? safeText(source.call_id, 255) : undefined
  return callId && `${READ_KEY_PREFIX}${callId}`
}

/**
 * The fallback stands in for a missing number, not for a negative one: an attempt of -1 becomes 0,
 * not 1.
 */
const notNegative = (value: unknown, fallback: number): number =>
  Math.max(0, integerField(value) ?? fallback)

/** One unit of work from a page of the deployment, another view's log, or a running turn. */
export function normalizeTurnWorkItem(value: unknown, fallbackSequence = 1): TurnWorkItem | null {
  if (!isRecord(value)) return null
  const kindName = value.kind ?? value.item_kind ?? value.work_item_kind
  const kind = normalizeWorkItemKind(kindName)
  const sequence =
    integerField(value.work_sequence ?? value.sequence ?? value.workSequence) ?? fallbackSequence
  // The fallback does not replace a sequence of 0, so such an item is dropped.
  if (!kind || sequence < 1) return null

  const payload = isRecord(value.payload) ? value.payload : undefined
  const text = itemText(kind, value, payload ?? {})
  const work = kind === 'activity' ? itemActivity(value, payload) : undefined
  // An activity needs a readable activity or file changes, and its text alone does not save it;
  // other kinds need text.
  if (work ? !work.activity && !work.fileChanges : !text) return null

  const createdAt = safeTimestamp(value.created_at ?? value.createdAt) ?? undefined
  return {
    id: stringField(value.work_item_id ?? value.workItemId ?? value.id) || `work-${sequence}`,
    sequence,
    attempt: notNegative(value.attempt, 1),
    round: notNegative(value.round ?? value.round_index ?? value.roundIndex, 0),
    kind,
    text,
    displayState:
      kind === 'assistant_text' ? itemDisplayState(kindName, value, payload ?? {}) : undefined,
    idempotencyKey: itemKey(value, payload),
    ...work,
    createdAt,
    createdAtMs:
      finiteNumber(value.created_at_ms ?? value.createdAtMs) ??
      (createdAt === undefined ? undefined : Date.parse(createdAt)),
    ...(kind === 'retry_status' ? itemRetry(value, payload ?? {}) : {}),
  }
}

/**
 * The id settles equal sequences, so the result does not depend on the order of arrival.
 */
const orderWorkItems = (items: readonly TurnWorkItem[]): TurnWorkItem[] =>
  items.toSorted((a, b) => a.sequence - b.sequence || a.id.localeCompare(b.id))

/** A completed read is final; until then the read's row shows its latest report. */
function latestReport(held: TurnWorkItem, item: TurnWorkItem): TurnWorkItem {
  // Only the activity is replaced, so the row keeps its id, text and place.
  return held.activity?.kind === 'reading' ? held : { ...held, activity: item.activity }
}

export function normalizeItems(value: unknown): TurnWorkItem[] {
  if (!Array.isArray(value)) return []
  // Entries without a sequence take their place in the list, counted from 1.
  const items = value.flatMap((entry, index) => normalizeTurnWorkItem(entry, index + 1) ?? [])
  const byKey = new Map<string, TurnWorkItem>()
  for (const item of orderWorkItems(items)) {
    const isRead = item.idempotencyKey?.startsWith(READ_KEY_PREFIX)
    // Reports of one read can have different ids, so the read key goes before the id. Other keys
    // are not used for merging.
    const key = (isRead && item.idempotencyKey) || item.id
    const held = byKey.get(key)
    byKey.set(key, held && isRead ? latestReport(held, item) : item)
  }
  // A replacing item may bring a higher sequence while the map keeps the old place: `x` held at 2
  // and replaced at 9 must move behind 3.
  return orderWorkItems([...byKey.values()])
}

const joinReasoningText = (text?: string, more?: string): string => `${text ?? ''}${more ?? ''}`

const isReasoning = (item: TurnWorkItem | undefined): item is TurnWorkItem =>
  item?.kind === 'reasoning_summary'

/** Groups work by round, with the pieces of one run of reasoning joined into one item. */
export function workItemsByRound(items: readonly TurnWorkItem[]): TurnWorkRound[] {
  const rounds = new Map<number, TurnWorkItem[]>()
  for (const item of orderWorkItems(items)) {
    const round = rounds.get(item.round) ?? []
    rounds.set(item.round, round)
    // Looks at the last item of the same round, so an answer or activity in between ends the run
    // of reasoning.
    const last = round.at(-1)
    // A blank piece can extend a run but not begin one. The joined item is a new object, which
    // leaves the caller's items unchanged.
    if (isReasoning(item) && isReasoning(last) && last.attempt === item.attempt)
      round[round.length - 1] = { ...last, text: joinReasoningText(last.text, item.text) }
    else if (!isReasoning(item) || item.text?.trim()) round.push(item)
  }
  return [...rounds]
    .map(([round, roundItems]) => ({ round, items: roundItems }))
    .toSorted((a, b) => a.round - b.round)
}
