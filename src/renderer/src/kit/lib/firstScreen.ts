/** What begins once people see the first screen; null as soon as they do. */
let held: Set<() => void> | null = null

/** Whatever `onceSeen` is given waits until the returned function is called. */
export function holdFirstScreen(): () => void {
  const begins = new Set<() => void>()
  held = begins
  return () => {
    held = null
    // Each by itself: one that fails keeps none from beginning.
    for (const begin of begins) queueMicrotask(() => begins.delete(begin) && begin())
  }
}

/**
 * Begins what the first screen does not show once people see that, so that they need not wait for it. Later screens
 * begin it at once. Returns a function that ends it, for `useEffect`.
 */
export function onceSeen(start: () => void | (() => void)): () => void {
  let end: void | (() => void)
  const begin = () => {
    end = start()
  }
  const begins = held
  if (begins) begins.add(begin)
  else begin()
  return () => {
    begins?.delete(begin)
    end?.()
  }
}
