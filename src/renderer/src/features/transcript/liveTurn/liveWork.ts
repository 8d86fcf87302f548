import { isUpdatedBy } from '../activities/activityList'
import type { LiveActivity } from '../activities/liveActivity'
import { localOperationActivityIdentity } from '../activities/localOperations'
import { normalizeFileChanges } from '../activities/parseWorkActivity'
import { appendDelta, cleanText, NO_TEXT, paintedText, type StreamedText } from '../streamedText'
import type { TurnWorkItem } from '../turnWork/records'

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
  const call = readKey && items.find((item) => item.idempotencyKey === readKey)
  if (call) return call.activity?.kind === 'reading' ? work : replace(work, call, activity)
  const identity = localOperationActivityIdentity(activity)
  const operation = identity && items.find((item) => localOperationOf(item) === identity)
  if (operation) return moveToEnd(closeText(work), operation, { activity, round })
  const known = itemOfOperation(work, activity.operationId)
  if (known?.activity)
    return isUpdatedBy(known.activity, activity) ? replace(work, known, activity) : work

  const closed = closeText(work)
  const item = nextItem(closed, {
    kind: 'activity',
    round,
    ...workOf(activity),
    idempotencyKey: readKey,
  })
  return { ...closed, items: [...closed.items, item], made: closed.made + 1 }
}

const workOf = (activity: LiveActivity): Pick<TurnWorkItem, 'activity' | 'fileChanges'> => ({
  activity,
  fileChanges: activity.kind === 'file_change' ? normalizeFileChanges([activity]) : undefined,
})

const replace = (work: LiveWork, held: TurnWorkItem, activity: LiveActivity): LiveWork => ({
  ...work,
  items: work.items.map((item) => (item === held ? { ...held, ...workOf(activity) } : item)),
})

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

/** The piece of work that tells of an operation. */
export const itemOfOperation = (
  { items }: LiveWork,
  operationId: string | undefined,
): TurnWorkItem | undefined =>
  operationId ? items.find((item) => item.activity?.operationId === operationId) : undefined
