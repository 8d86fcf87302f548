import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { classNames } from '../controls/classNames'
import './LongList.css'

const PIECE = 20

interface LongListProps<Item> {
  items: readonly Item[]
  /** By which the browser finds an entry on the page that is not drawn. */
  wordsOf(item: Item): string
  /** Draws the `ListItemCard` of one. */
  children(item: Item): ReactNode
}

/** Entries of `ListAndDetail` that may be thousands: only the pieces near what is seen are drawn. */
export function LongList<Item extends { id: string }>({
  items,
  wordsOf,
  children,
}: LongListProps<Item>) {
  const pieces = Array.from({ length: Math.ceil(items.length / PIECE) }, (_, at) =>
    items.slice(at * PIECE, (at + 1) * PIECE),
  )
  return (
    <div role="list">
      {pieces.map((piece, at) => (
        // Keys lead to the first and the last entry from everywhere.
        <Piece key={at} isAlwaysDrawn={at === 0 || at === pieces.length - 1}>
          {(isDrawn) =>
            piece.map((item) => (
              <div key={item.id} role="listitem">
                {isDrawn ? children(item) : wordsOf(item)}
              </div>
            ))
          }
        </Piece>
      ))}
    </div>
  )
}

interface PieceProps {
  isAlwaysDrawn: boolean
  children(isDrawn: boolean): ReactNode
}

/** The browser tells when people come near it, and keeps it while the focus is in it. */
function Piece({ isAlwaysDrawn, children }: PieceProps) {
  const piece = useRef<HTMLDivElement>(null)
  const [isNear, setIsNear] = useState(false)
  useLayoutEffect(() => {
    const element = piece.current
    if (!element) return
    const note = (event: Event) => {
      // Each card tells the same of itself.
      const isOwn = event.target === element
      if (isOwn && event instanceof ContentVisibilityAutoStateChangeEvent) setIsNear(!event.skipped)
    }
    element.addEventListener('contentvisibilityautostatechange', note)
    return () => element.removeEventListener('contentvisibilityautostatechange', note)
  }, [])
  const isDrawn = isAlwaysDrawn || isNear
  return (
    <div
      ref={piece}
      className={classNames('long-list-piece', !isDrawn && 'long-list-piece--words')}
    >
      {children(isDrawn)}
    </div>
  )
}
