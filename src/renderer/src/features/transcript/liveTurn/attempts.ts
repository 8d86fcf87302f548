import type { JsonRecord } from '@shared/json/records'
import { appendLiveActivity } from '../activities/activityList'
import { liveActivityFromWarning } from '../activities/parseStreamedActivity'
import type { ChatMessage } from '../chatMessage'
import { NO_TEXT } from '../streamedText'
import type { TurnWorkItem } from '../turnWork/records'
import { normalizeTurnWorkItem } from '../turnWork/items'
import { firstRound, roundNumber } from './liveRounds'
import {
  initialLiveTurnMessage,
  turnOutcomes,
  type LiveTurnState,
  type PreambleAnchor,
} from './liveTurnState'
import { closeText, paintedWork, type LiveWork } from './liveWork'

const isPreamble = (item: TurnWorkItem): boolean => item.displayState === 'preamble'

/** Answer text that the deployment has not confirmed. */
const isPreview = (item: TurnWorkItem): boolean =>
  item.kind === 'assistant_text' && !isPreamble(item)

/** The deployment answers anew: the answer so far goes, the work that was done stays. */
export function resetLiveTurnForRetry(state: LiveTurnState, nextAttempt?: number): LiveTurnState {
  const { items, ...work } = closeText(state.work)
  const anchors = new Map(state.preambleAnchors)
  if (nextAttempt !== undefined) anchors.set(nextAttempt - 1, preambleAnchor(state, items))
  return {
    ...state,
    currentPhase: undefined,
    streamedText: NO_TEXT,
    rounds: firstRound(roundNumber(state.rounds) + 1),
    work: { ...work, items: items.filter((item) => !isPreview(item)) },
    preambleAnchors: anchors,
  }
}

/** Where the answer of the ended attempt began. */
function preambleAnchor({ rounds }: LiveTurnState, items: readonly TurnWorkItem[]): PreambleAnchor {
  const preview = items.findIndex(isPreview)
  const before = preview < 0 ? items.at(-1) : items[preview - 1]
  return { afterId: before?.id ?? null, round: items[preview]?.round ?? roundNumber(rounds) }
}

export function retryLiveTurnMessage(
  state: LiveTurnState,
  current: Partial<ChatMessage> = {},
  text: string,
  nowMs: number,
): ChatMessage {
  const liveActivity = liveActivityFromWarning({ message: text }, nowMs)
  return {
    ...initialLiveTurnMessage(state),
    text,
    statusNote: text,
    liveActivity,
    liveActivities: appendLiveActivity(current.liveActivities, liveActivity),
    liveWorkItems: paintedWork(state.work),
    workStartedAtMs: current.workStartedAtMs ?? state.startedAtMs,
    turnId: current.turnId,
    ...turnOutcomes(current),
  }
}

/** Puts texts of ended attempts that the deployment has confirmed back where they stood. */
export function mergeConfirmedLivePreambles(
  state: LiveTurnState,
  records: readonly JsonRecord[],
): LiveTurnState {
  const items = [...state.work.items]
  for (const record of records) {
    const item = normalizeTurnWorkItem(record)
    if (!item || item.kind !== 'assistant_text' || !isPreamble(item)) continue
    const anchor = state.preambleAnchors.get(item.attempt)
    if (!anchor || items.some(({ id }) => id === item.id)) continue
    const place = placeOfPreamble(items, item, anchor)
    if (place !== null) items.splice(place, 0, { ...item, round: anchor.round })
  }
  return { ...state, work: renumbered({ ...state.work, items }) }
}

/** Null when the item that the preamble followed is gone. */
function placeOfPreamble(
  items: readonly TurnWorkItem[],
  { attempt }: TurnWorkItem,
  { afterId }: PreambleAnchor,
): number | null {
  const before = afterId === null ? -1 : items.findIndex(({ id }) => id === afterId)
  if (afterId !== null && before < 0) return null
  const earlier = items.findLastIndex((item) => isPreamble(item) && item.attempt <= attempt)
  return Math.max(before, earlier) + 1
}

function renumbered({ items, open, made }: LiveWork): LiveWork {
  const number = (item: TurnWorkItem, index: number): TurnWorkItem =>
    item.sequence === index + 1 ? item : { ...item, sequence: index + 1 }
  return {
    items: items.map(number),
    open: open && { ...open, item: number(open.item, items.length) },
    made,
  }
}
