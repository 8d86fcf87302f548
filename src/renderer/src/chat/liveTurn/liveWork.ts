import type { LiveActivity } from '../activities/liveActivity'
import { localOperationActivityIdentity } from '../activities/localOperations'
import { normalizeFileChanges } from '../activities/workActivities'
import { appendDelta, cleanText, NO_TEXT, paintedText, type StreamedText } from '../streamedText'
import type { TurnWorkItem } from '../turnWork'

type TextKind = 'reasoning_summary' | 'assistant_text'

/** What a running turn has done so far, in the order in which it is shown. */
export interface LiveWork {
  /** All but the open one. */
  readonly items: readonly TurnWorkItem[]
  /** The last item, while its text grows. */
  readonly open: { readonly item: TurnWorkItem; readonly text: StreamedText } | null
  /** How many items were made, dropped ones included: an id that others may point at never comes twice. */
  readonly made: number
}

export const NO_WORK: LiveWork = { items: [], open: null, made: 0 }

export const paintedWork = ({ items, open }: LiveWork): readonly TurnWorkItem[] =>
  open ? [...items, { ...open.item, text: paintedText(open.text) }] : items

/** The same work with its last text finished. */
export function closeText(work: LiveWork): LiveWork {
  const { items, open } = work
  if (!open) return work
  return { ...work, items: [...items, { ...open.item, text: cleanText(open.text) }], open: null }
}

/** Makes the item that comes next in a closed work. */
const nextItem = (
  { items, made }: LiveWork,
  item: Pick<TurnWorkItem, 'kind' | 'round'> & Partial<TurnWorkItem>,
): TurnWorkItem => ({
  id: `live-${made + 1}`,
  sequence: nextSequence(items),
  attempt: 1,
  ...item,
})

const nextSequence = (items: readonly TurnWorkItem[]): number => (items.at(-1)?.sequence ?? 0) + 1

/** Reasoning is kept to the letter; an answer is cleaned of leaked markup. */
const appendText = (kind: TextKind, text: StreamedText, delta: string): StreamedText =>
  kind === 'reasoning_summary'
    ? { settled: text.settled + delta, end: '' }
    : appendDelta(text, delta)

export function appendTextWork(
  work: LiveWork,
  kind: TextKind,
  delta: string,
  round: number,
): LiveWork {
  if (!delta) return work
  const { open } = work
  if (open?.item.kind === kind && open.item.round === round)
    return { ...work, open: { item: open.item, text: appendText(kind, open.text, delta) } }
  const closed = closeText(work)
  return {
    ...closed,
    open: { item: nextItem(closed, { kind, round }), text: appendText(kind, NO_TEXT, delta) },
    made: closed.made + 1,
  }
}

/**
 * Adds an activity, or updates the item that it reports on. All reports of one native tool call share
 * `readKey`.
 */
export function appendActivityWork(
  work: LiveWork,
  activity: LiveActivity,
  round: number,
  readKey?: string,
): LiveWork {
  const { items } = work
  const keyed = readKey ? items.findIndex((item) => item.idempotencyKey === readKey) : -1
  const reported = items[keyed]
  if (reported) {
    const isFinal = reported.activity?.kind === 'reading'
    return isFinal ? work : { ...work, items: items.with(keyed, { ...reported, activity }) }
  }
  const identity = localOperationActivityIdentity(activity)
  const operation = identity && items.find((item) => localOperationOf(item) === identity)
  if (operation) return moveToEnd(closeText(work), operation, { activity, round })
  if (hasOperation(work, activity.operationId)) return work

  const closed = closeText(work)
  const item = nextItem(closed, {
    kind: 'activity',
    round,
    activity,
    fileChanges: activity.kind === 'file_change' ? normalizeFileChanges([activity]) : undefined,
    idempotencyKey: readKey,
  })
  return { ...closed, items: [...closed.items, item], made: closed.made + 1 }
}

const localOperationOf = ({ activity }: TurnWorkItem): string | undefined =>
  activity && localOperationActivityIdentity(activity)

const moveToEnd = (
  work: LiveWork,
  held: TurnWorkItem,
  changes: Pick<TurnWorkItem, 'activity' | 'round'>,
): LiveWork => ({
  ...work,
  items: [
    ...work.items.filter((item) => item !== held),
    { ...held, ...changes, sequence: nextSequence(work.items) },
  ],
})

/** Whether one of the turn's activities carries this operation id. */
export const hasOperation = ({ items }: LiveWork, operationId: string | undefined): boolean =>
  Boolean(operationId) && items.some((item) => item.activity?.operationId === operationId)
