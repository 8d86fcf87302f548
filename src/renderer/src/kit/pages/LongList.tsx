import { type FocusEvent, type ReactNode, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useDrawnRows } from './drawnRows'
import './LongList.css'

/** A card with two lines, and the gap below it. */
const CARD_PITCH = 55
const PIECE = 50

interface LongListProps<Item> {
  items: readonly Item[]
  /** By which the browser finds an entry on the page that is not drawn. */
  wordsOf(item: Item): string
  /** Draws the `ListItemCard` of one. */
  children(item: Item): ReactNode
}

/** Entries of `ListAndDetail` that may be thousands: only those near what is seen are drawn. */
export function LongList<Item extends { id: string }>({
  items,
  wordsOf,
  children,
}: LongListProps<Item>) {
  const list = useRef<HTMLDivElement>(null)
  const scroller = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    scroller.current = list.current?.closest<HTMLElement>('.list-pane-entries') ?? null
  }, [])
  const count = items.length
  const tops = useMemo(() => Array.from({ length: count }, (_, at) => at * CARD_PITCH), [count])
  const seen = useDrawnRows(scroller, tops)
  const [focusedId, setFocusedId] = useState<string>()
  const focused = items.findIndex(({ id }) => id === focusedId)

  function noteFocus({ target }: FocusEvent) {
    const place = Number(target.closest('[aria-posinset]')?.getAttribute('aria-posinset'))
    setFocusedId(items[place - 1]?.id)
  }

  // The keys lead from one entry that is drawn to the next, to the first and to the last.
  const drawn = new Set([0, focused - 1, focused, focused + 1, count - 1])
  for (let at = seen.first; at < seen.end; at += 1) drawn.add(at)
  const entries: ReactNode[] = []
  let next = 0
  for (const at of [...drawn].toSorted((one, other) => one - other)) {
    const item = items[at]
    if (!item) continue
    // In pieces, of which the browser lays out only those nearby.
    for (let end; next < at; next = end) {
      end = Math.min(at, next - (next % PIECE) + PIECE)
      entries.push(
        <div
          key={`unseen ${next}`}
          className="long-list-unseen"
          aria-hidden="true"
          style={{ height: (end - next) * CARD_PITCH, lineHeight: `${CARD_PITCH}px` }}
        >
          {items.slice(next, end).map(wordsOf).join('\n')}
        </div>,
      )
    }
    entries.push(
      <div key={item.id} role="listitem" aria-posinset={at + 1} aria-setsize={count}>
        {children(item)}
      </div>,
    )
    next = at + 1
  }
  return (
    <div ref={list} className="long-list" role="list" onFocus={noteFocus}>
      {entries}
    </div>
  )
}
