import type { CalendarChange, LiveActivity } from './liveActivity'
import { normalizeActivityText } from './toolCopy/ownToolCopy'
import type { ToolCallActivityCopy } from './toolCopy/toolActivityCopy'

/** One row of an agent's work, as a transcript draws it. */
export interface ActivityBubbleRow extends Omit<ToolCallActivityCopy, 'matchedBy'> {
  /** Rows of removed things look different. */
  tone?: 'deleted'
  /** The operation whose output can be fetched; only beside a command. */
  localOperationId?: string
  calendarChange?: CalendarChange
}

/** A text that shares a row with its neighbours of the same looks. */
export interface GroupedText extends Pick<
  ActivityBubbleRow,
  'iconKey' | 'prefix' | 'label' | 'emphasis' | 'tone'
> {
  /** Texts with one key are listed once; without one, the text itself is the key. */
  key?: string
}

export interface RowList {
  readonly rows: readonly ActivityBubbleRow[]
  /** Whether the key is used for the first time. */
  isNew(key: string): boolean
  add(row: ActivityBubbleRow): void
  /** Joins the last row when that looks the same and no other row was asked for since. */
  group(text: GroupedText): void
  /** Joins the row of this name, wherever it stands. */
  collect(name: string, key: string, row: ActivityBubbleRow): void
  endGroup(): void
}

/** Adds what one activity of a list has to tell. */
export type AddRow = (
  rows: RowList,
  activity: LiveActivity,
  activities: readonly LiveActivity[],
) => void

const looksOf = ({ iconKey, prefix, tone, emphasis }: ActivityBubbleRow): string =>
  [iconKey, prefix ?? '', tone ?? '', emphasis ? 'emphasis' : ''].join(':')

const join = (row: ActivityBubbleRow, label: string): void => {
  row.label = `${row.label}, ${label}`
}

export function createRowList(): RowList {
  const rows: ActivityBubbleRow[] = []
  const seen = new Set<string>()
  const collected = new Map<string, ActivityBubbleRow>()
  let open: ActivityBubbleRow | undefined

  const isNew = (key: string) => {
    const isKnown = seen.has(key)
    seen.add(key)
    return !isKnown
  }
  const add = (row: ActivityBubbleRow) => {
    open = undefined
    rows.push(row)
  }
  return {
    rows,
    isNew,
    add,
    group({ key, ...text }) {
      const row = { ...text, label: text.label.trim() }
      const looks = looksOf(row)
      if (!row.label || !isNew(`${looks}:${key ?? normalizeActivityText(row.label)}`)) return
      if (open && looksOf(open) === looks) return join(open, row.label)
      add(row)
      open = row
    },
    collect(name, key, row) {
      if (!isNew(key)) return
      const held = collected.get(name)
      if (held) return join(held, row.label)
      add(row)
      collected.set(name, row)
    },
    endGroup() {
      open = undefined
    },
  }
}
