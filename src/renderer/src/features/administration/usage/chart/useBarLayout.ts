import { type RefObject, useLayoutEffect, useState } from 'react'

const STEPS = [1, 2, 5]
const WIDEST_STEP = 10
/** The room that a date takes, in pixels. */
const LABEL_WIDTH = { day: 50, month: 54 }

/** Shows the newest bars where not all of them fit, and dates at as many as there is room for. */
export function useBarLayout(
  scroller: RefObject<HTMLElement | null>,
  count: number,
  groupBy: keyof typeof LABEL_WIDTH,
) {
  const [width, setWidth] = useState(0)
  useLayoutEffect(() => {
    const element = scroller.current
    if (!element) return
    function layOut({ scrollWidth }: HTMLElement) {
      setWidth(scrollWidth / count)
      element?.scrollTo({ left: scrollWidth })
    }
    layOut(element)
    const resized = new ResizeObserver(() => layOut(element))
    resized.observe(element)
    return () => resized.disconnect()
  }, [scroller, count])
  const step = STEPS.find((each) => each * width >= LABEL_WIDTH[groupBy]) ?? WIDEST_STEP
  return { labelEvery: step }
}
