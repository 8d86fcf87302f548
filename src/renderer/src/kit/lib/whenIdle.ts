/** Runs when nothing else is to be done for a moment. Returns a function that cancels it. */
export function whenIdle(run: () => void): () => void {
  // Some browsers never tell.
  if (!('requestIdleCallback' in globalThis)) {
    const timer = setTimeout(run, 50)
    return () => clearTimeout(timer)
  }
  const handle = requestIdleCallback(run)
  return () => cancelIdleCallback(handle)
}
