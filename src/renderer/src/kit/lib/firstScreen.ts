import type { Startable } from '@shared/startable'

/** What begins once people see the first screen; null as soon as they do. */
let held: Set<() => void> | null = null

/** Whatever `startOnceSeen` is given waits until the returned function is called. */
export function holdStarts(): () => void {
  const starts = new Set<() => void>()
  held = starts
  return () => {
    held = null
    // Each by itself: one that fails keeps none from starting.
    for (const start of starts) queueMicrotask(start)
  }
}

/** Starts it, but while the first screen is being drawn only after that: nobody shall wait for it. */
export function startOnceSeen(wanted: Startable): () => void {
  if (!held) return wanted.start()
  const starts = held
  let stop: () => void = () => starts.delete(start)
  function start() {
    stop = wanted.start()
  }
  starts.add(start)
  return () => stop()
}
