import { isUpdatedBy } from '../activities/activityList'
import type { LiveActivity } from '../activities/liveActivity'
import { localOperationActivityIdentity } from '../activities/localOperations'
import { normalizeFileChanges } from '../activities/parseWorkActivity'
import { appendDelta, cleanText, NO_TEXT, paintedText, type StreamedText } from '../streamedText'
import type { TurnWorkItem } from '../turnWork/records'

type TextKind = 'reasoning_summary' | 'assistant_text'

interface OpenText {
  readonly item: TurnWorkItem
  readonly text: StreamedText
}

/** What a running turn has done so far, in the order in which it is shown. */
export interface LiveWork {
  /** All but the open one. */
  readonly items: readonly TurnWorkItem[]
  /** The text that still grows. */
  readonly open: OpenText | null
  /** What people said meanwhile; it follows the paragraph that was being written. */
  readonly asides: readonly TurnWorkItem[]
  /** How many items were made, dropped ones included: an id that others may point at never comes twice. */
  readonly made: number
}

export const NO_WORK: LiveWork = { items: [], open: null, asides: [], made: 0 }

export const paintedWork = ({ items, open, asides }: LiveWork): readonly TurnWorkItem[] =>
  open ? [...items, { ...open.item, ...grownText(open) }, ...asides] : items

const grownText = ({ item, text }: OpenText): Pick<TurnWorkItem, 'text' | 'growing'> =>
  item.kind === 'reasoning_summary' ? { text: text.end } : { growing: paintedText(text) }

/** The same work with its last text finished. */
export function closeText(work: LiveWork): LiveWork {
  const { items, open, asides } = work
  if (!open) return work
  const text = open.item.kind === 'reasoning_summary' ? open.text.end : cleanText(open.text)
  return { ...work, items: [...items, { ...open.item, text }, ...asides], open: null, asides: [] }
}

/** Makes the item that comes next. */
const nextItem = (
  { items, open, asides, made }: LiveWork,
  item: Pick<TurnWorkItem, 'kind' | 'round'> & Partial<TurnWorkItem>,
): TurnWorkItem => ({
  id: `live-${made + 1}`,
  sequence: nextSequence(asides.at(-1) ?? open?.item ?? items.at(-1)),
  attempt: 1,
  ...item,
})

const nextSequence = (last: TurnWorkItem | undefined): number => (last?.sequence ?? 0) + 1

/** Reasoning is kept to the letter; an answer is cleaned of leaked markup. */
const appendText = ({ item, text }: OpenText, delta: string): OpenText => ({
  item,
  text:
    item.kind === 'reasoning_summary'
      ? { ...text, end: text.end + delta }
      : appendDelta(text, delta),
})

export function appendTextWork(
  work: LiveWork,
  kind: TextKind,
  delta: string,
  round: number,
): LiveWork {
  if (!delta) return work
  const { open, asides } = work
  if (open?.item.kind !== kind || open.item.round !== round)
    return beginText(closeText(work), kind, delta, round)
  const paragraph = asides.length > 0 ? nextParagraph(open.text.end, delta) : -1
  if (paragraph < 0) return { ...work, open: appendText(open, delta) }
  const ended = closeText({ ...work, open: appendText(open, delta.slice(0, paragraph)) })
  return appendTextWork(ended, kind, delta.slice(paragraph), round)
}

function beginText(work: LiveWork, kind: TextKind, delta: string, round: number): LiveWork {
  const item = nextItem(work, { kind, round })
  return { ...work, open: appendText({ item, text: NO_TEXT }, delta), made: work.made + 1 }
}

/** Where in a delta another paragraph begins; -1 when it only writes on at the last one. */
function nextParagraph(written: string, delta: string): number {
  const recent = written.slice(-2)
  const blankLine = /\n[ \t]*\n/.exec(recent + delta)
  return blankLine ? Math.max(0, blankLine.index + blankLine[0].length - recent.length) : -1
}

/** Adds what a person said to the agent while it worked. */
export function appendSteeringWork(work: LiveWork, text: string, round: number): LiveWork {
  const item = nextItem(work, { kind: 'steering', text, round })
  const list = work.open ? 'asides' : 'items'
  return { ...work, [list]: [...work[list], item], made: work.made + 1 }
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
    { ...held, ...changes, sequence: nextSequence(work.items.at(-1)) },
  ],
})

/** The piece of work that tells of an operation. */
export const itemOfOperation = (
  { items }: LiveWork,
  operationId: string | undefined,
): TurnWorkItem | undefined =>
  operationId ? items.find((item) => item.activity?.operationId === operationId) : undefined
