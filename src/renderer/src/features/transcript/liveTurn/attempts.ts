/*
 * Carries a live turn over from one attempt to the next. A reset removes unconfirmed answer text,
 * keeps the other work and remembers under the attempt's number where that text began. When
 * confirmed preambles arrive later, mergeConfirmedLivePreambles looks up that anchor and puts them
 * back among the items. Without an anchor for its attempt, a preamble is not inserted.
 */
import type { JsonRecord } from '@shared/json/records'
import { appendLiveActivity } from '../activities/activityList'
import { liveActivityFromWarning } from '../activities/parseStreamedActivity'
import { normalizeTurnWorkItem } from '../turnWork/items'
import type { TurnWorkItem } from '../turnWork/records'
import type { LiveTurnState, PreambleAnchor } from './liveTurnState'
import { closeText, type LiveWork } from './liveWork'

const isPreamble = (item: TurnWorkItem): boolean => item.displayState === 'preamble'

/** Answer text that the deployment has not confirmed. */
const isPreview = (item: TurnWorkItem): boolean =>
  item.kind === 'assistant_text' && !isPreamble(item)

/** The deployment answers anew: the answer so far goes, the work that was done stays. */
export function resetLiveTurnForRetry(
  turn: LiveTurnState,
  retryNote: string,
  nowMs: number,
  nextAttempt?: number,
): LiveTurnState {
  // The anchor and the filter below both work on the items that closeText returns, not on those of
  // the old turn.
  const { items, ...work } = closeText(turn.work)
  const preambleAnchors = new Map(turn.preambleAnchors)
  // The anchor belongs to the attempt that just ended, so a reset to attempt 3 stores it under 2.
  // It is measured on the items before the previews are filtered out, as their position is what it
  // records.
  if (nextAttempt !== undefined) preambleAnchors.set(nextAttempt - 1, preambleAnchor(turn, items))
  const liveActivity = liveActivityFromWarning({ message: retryNote }, nowMs)
  const { outcomes, round } = turn
  return {
    ...turn,
    phase: undefined,
    wait: undefined,
    retryNote,
    round: { number: round.number + 1, hasText: false, isBreakPending: false },
    work: { ...work, items: items.filter((item) => !isPreview(item)) },
    liveActivity,
    outcomes: {
      ...outcomes,
      liveActivities: appendLiveActivity(outcomes.liveActivities, liveActivity),
    },
    preambleAnchors,
  }
}

/** Where the answer of the ended attempt began. */
function preambleAnchor({ round }: LiveTurnState, items: readonly TurnWorkItem[]): PreambleAnchor {
  const preview = items.findIndex(isPreview)
  // Without a preview the anchor is the last item. With items a, preview, b it is a; with a
  // preview in first place there is no item before it and afterId becomes null.
  const before = preview < 0 ? items.at(-1) : items[preview - 1]
  return { afterId: before?.id ?? null, round: items[preview]?.round ?? round.number }
}

/** Puts texts of ended attempts that the deployment has confirmed back where they stood. */
export function mergeConfirmedLivePreambles(
  turn: LiveTurnState,
  records: readonly JsonRecord[],
): LiveTurnState {
  const items = [...turn.work.items]
  for (const record of records) {
    const item = normalizeTurnWorkItem(record)
    if (!item || item.kind !== 'assistant_text' || !isPreamble(item)) continue
    const anchor = turn.preambleAnchors.get(item.attempt)
    // An item that is already in the list is skipped, so the same history can be merged repeatedly
    // without duplicates.
    if (!anchor || items.some(({ id }) => id === item.id)) continue
    const place = placeOfPreamble(items, item, anchor)
    // Inserting into the shared copy lets the next record see this one and line up behind it.
    if (place !== null) items.splice(place, 0, { ...item, round: anchor.round })
  }
  return { ...turn, work: renumbered({ ...turn.work, items }) }
}

/** Null when the item that the preamble followed is gone. */
function placeOfPreamble(
  items: readonly TurnWorkItem[],
  { attempt }: TurnWorkItem,
  { afterId }: PreambleAnchor,
): number | null {
  // A null afterId means the start of the list: -1 here becomes place 0 below, unless an earlier
  // preamble pushes it back.
  const before = afterId === null ? -1 : items.findIndex(({ id }) => id === afterId)
  if (afterId !== null && before < 0) return null
  // Preambles of the same or an earlier attempt stay in front. With the anchor at index 0 and such
  // a preamble at index 2, the new one goes to index 3.
  const earlier = items.findLastIndex((item) => isPreamble(item) && item.attempt <= attempt)
  return Math.max(before, earlier) + 1
}

/**
 * Numbers run from 1 through the items, then the open text, then the asides: with three items the
 * open text gets 4 and the asides start at 5, even if no text is open. An item whose number is
 * right already keeps its object.
 */
function renumbered({ items, open, asides, made }: LiveWork): LiveWork {
  const number = (item: TurnWorkItem, index: number): TurnWorkItem =>
    item.sequence === index + 1 ? item : { ...item, sequence: index + 1 }
  return {
    items: items.map(number),
    open: open && { ...open, item: number(open.item, items.length) },
    asides: asides.map((item, index) => number(item, items.length + 1 + index)),
    made,
  }
}
