import { type RefObject, useState } from 'react'

/** As the stylesheet has it. */
const LINE_PX = 26
const DRAWN = 60
const STEP = 20

/**
 * A log may have thousands of lines, of which only those near to what can be seen are drawn. At first that is its
 * end.
 */
export function useLinesInView(scroller: RefObject<HTMLElement | null>, count: number) {
  const [seenFrom, setSeenFrom] = useState(Infinity)
  const from = Math.max(0, Math.min(seenFrom - STEP, count - DRAWN))
  const to = Math.min(count, from + DRAWN)

  function onScroll() {
    const element = scroller.current
    if (!element) return
    setSeenFrom(Math.floor(element.scrollTop / LINE_PX / STEP) * STEP)
    // A line that goes would take the focus with it.
    const focused = element.contains(document.activeElement) && document.activeElement
    if (!focused || focused === element) return
    const distance = focused.getBoundingClientRect().top - element.getBoundingClientRect().top
    if (Math.abs(distance) > (STEP - 1) * LINE_PX) element.focus({ preventScroll: true })
  }
  return {
    from,
    to,
    onScroll,
    /** Stands for the lines that are not drawn. */
    space: { paddingTop: from * LINE_PX, paddingBottom: (count - to) * LINE_PX },
  }
}
