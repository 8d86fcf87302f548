import { type Clock, every } from '@shared/time/clock'

/**
 * Runs every `ms` as long as people can see the page, and at once when they come back to it. Returns a function that
 * ends this.
 */
export function everyWhileSeen(clock: Clock, ms: number, run: () => void): () => void {
  // Controllers also run without a page.
  const page = globalThis.document
  const runIfSeen = () => {
    if (!page?.hidden) run()
  }
  const stop = every(clock, ms, runIfSeen)
  page?.addEventListener('visibilitychange', runIfSeen)
  return () => {
    stop()
    page?.removeEventListener('visibilitychange', runIfSeen)
  }
}
