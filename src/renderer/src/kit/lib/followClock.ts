import type { Clock } from '@shared/time/clock'

/** By each of these people, or the network, come back after the computer slept. */
const RETURNS = ['visibilitychange', 'focus', 'online']

/**
 * Calls `read` with each full step of the clock, and at once when people come back to the window. A single long timer
 * would come too late: it stands still while the computer sleeps. Returns a function that ends this.
 */
export function followClock(clock: Clock, stepMs: number, read: () => void): () => void {
  let cancel = () => {}
  function tick() {
    cancel = clock.after(stepMs - (clock.now() % stepMs), tick)
    read()
  }
  tick()
  for (const name of RETURNS) window.addEventListener(name, read)
  return () => {
    cancel()
    for (const name of RETURNS) window.removeEventListener(name, read)
  }
}
