import type { Clock } from '@shared/time/clock'

const SECOND_MS = 1000

/**
 * Calls `read` with each second of the clock, and at once when people come back to the window. A single long timer would
 * come too late: it stands still while the computer sleeps. Returns a function that ends this.
 */
export function followClock(clock: Clock, read: () => void): () => void {
  let cancel = () => {}
  function tick() {
    cancel = clock.after(SECOND_MS - (clock.now() % SECOND_MS), tick)
    read()
  }
  tick()
  document.addEventListener('visibilitychange', read)
  return () => {
    cancel()
    document.removeEventListener('visibilitychange', read)
  }
}
