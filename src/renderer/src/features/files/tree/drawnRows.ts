import { type RefObject, useLayoutEffect, useState } from 'react'

/** Rows that are drawn above and below what is seen, so that a quick scroll finds them there. */
const SPARE_ROWS = 8

interface RowRange {
  readonly first: number
  /** The first row that is not drawn. */
  readonly end: number
}

/** Which rows to draw for a part of the list. */
function rowsBetween(tops: readonly number[], from: number, to: number): RowRange {
  const rowAt = (place: number) => {
    let [low, high] = [0, tops.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if ((tops[middle] ?? 0) <= place) low = middle + 1
      else high = middle
    }
    return low
  }
  return {
    first: Math.max(0, rowAt(from) - 1 - SPARE_ROWS),
    end: Math.min(tops.length, rowAt(to) + SPARE_ROWS),
  }
}

/** The rows near what is seen, by the places of all. Thousands of others cost nothing. */
export function useDrawnRows(
  scroller: RefObject<HTMLElement | null>,
  tops: readonly number[],
): RowRange {
  const [range, setRange] = useState<RowRange>({ first: 0, end: 0 })

  useLayoutEffect(() => {
    const element = scroller.current
    if (!element) return
    function measure() {
      const { scrollTop = 0, clientHeight = 0 } = element ?? {}
      const next = rowsBetween(tops, scrollTop, scrollTop + clientHeight)
      setRange((range) => (range.first === next.first && range.end === next.end ? range : next))
    }
    measure()
    element.addEventListener('scroll', measure, { passive: true })
    const resized = new ResizeObserver(measure)
    resized.observe(element)
    return () => {
      element.removeEventListener('scroll', measure)
      resized.disconnect()
    }
  }, [scroller, tops])

  return range
}
