const CRASH_LOOP_MS = 30_000

/** Returns whether something that crashed is to be tried again: not when it has only just been. */
export function createRecovery(): () => boolean {
  let last = -Infinity
  return () => {
    const now = performance.now()
    const isRepeated = now - last < CRASH_LOOP_MS
    last = now
    return !isRepeated
  }
}
