interface FirstScreen {
  /** Resolves when people see it, and its questions may go out. */
  readonly painted: Promise<void>
  /** What begins after that. */
  readonly begins: Set<() => void>
}

/** Null once people see all of it. */
let held: FirstScreen | null = null

/**
 * Until people see the first screen nothing else takes its time: questions go out after its first `paint`, and the rest
 * begins after the second, which shows the answers that are there by then.
 */
export function holdFirstScreen(): (paint: () => Promise<void>) => Promise<void> {
  const begins: FirstScreen['begins'] = new Set()
  let show = () => {}
  held = { painted: new Promise((resolve) => (show = resolve)), begins }
  return async (paint) => {
    await paint()
    show()
    await paint()
    held = null
    // Each by itself: one that fails keeps none from beginning.
    for (const begin of begins) queueMicrotask(() => begins.delete(begin) && begin())
  }
}

/**
 * Whoever asks for what the first screen shows waits for this, so that people see it without waiting for the questions.
 * Later there is nothing to wait for: what is sent then goes out at once, also from a page that closes.
 */
export const firstPaint = (): Promise<void> | undefined => held?.painted

/**
 * Begins what the first screen does not show once people see that, so that they need not wait for it. Later screens
 * begin it at once. Returns a function that ends it, for `useEffect`.
 */
export function onceSeen(start: () => void | (() => void)): () => void {
  let end: void | (() => void)
  const begin = () => {
    end = start()
  }
  const begins = held?.begins
  if (begins) begins.add(begin)
  else begin()
  return () => {
    begins?.delete(begin)
    end?.()
  }
}
