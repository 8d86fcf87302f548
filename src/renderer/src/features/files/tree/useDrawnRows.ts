/*
 * Works out which rows to draw from the scroll position and height of the scroller. It measures
 * once before the first paint, then on each scroll or resize, and starts over when the places
 * change.
 */
import { type RefObject, useLayoutEffect, useState } from 'react'
import { type RowPlaces, type RowRange, rowsBetween } from './rowPlaces'

/** The rows near what is seen. Thousands of others cost nothing. */
export function useDrawnRows(scroller: RefObject<HTMLElement | null>, places: RowPlaces): RowRange {
  const [range, setRange] = useState<RowRange>({ first: 0, end: 0 })

  useLayoutEffect(() => {
    const element = scroller.current
    if (!element) return
    function measure() {
      const { scrollTop = 0, clientHeight = 0 } = element ?? {}
      const next = rowsBetween(places, scrollTop, scrollTop + clientHeight)
      // Keeping the old object when both ends are equal lets React skip drawing for scrolls within
      // the same range.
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
  }, [scroller, places])

  return range
}
