/** How finely a move is noticed: an element as high as a button by its first pixel. */
const STEPS = Array.from({ length: 51 }, (_, step) => step / 50)

/** The margins of a frame that fits an element exactly, from the edges of the window. */
function frameAround(element: Element): string {
  const { top, right, bottom, left } = element.getBoundingClientRect()
  const { innerWidth, innerHeight } = window
  return [top, innerWidth - right, innerHeight - bottom, left]
    .map((distance) => `${-Math.floor(distance)}px`)
    .join(' ')
}

/** Tells whenever an element appears at another place of the window. Returns a function that ends this. */
export function watchPlace(element: Element, onMove: () => void): () => void {
  let observer: IntersectionObserver | undefined

  function observe(rootMargin: string, onChange: () => void) {
    let before: number | undefined
    observer?.disconnect()
    observer = new IntersectionObserver(
      (entries) => {
        const ratio = entries.at(-1)?.intersectionRatio ?? 0
        if (before === undefined) before = ratio
        if (ratio !== before) onChange()
        // Out of view: there it has no place that could be compared.
        else if (ratio === 0 && rootMargin !== '0px') observe('0px', onChange)
      },
      { rootMargin, threshold: STEPS },
    )
    observer.observe(element)
  }
  function follow() {
    observe(frameAround(element), () => {
      onMove()
      follow()
    })
  }
  follow()
  return () => observer?.disconnect()
}
