import { backoff } from '@shared/time/backoff'
import { every, type Clock } from '@shared/time/clock'

/** The entry for an attempt, counted from 0; the last one repeats. */
export const steppedWait = (waitsMs: readonly number[], attempt: number): number =>
  waitsMs[Math.min(attempt, waitsMs.length - 1)] ?? 0

/** Waits of the chat stream, whose countdown people see. */
export const chatStreamBackoffMs = (attempt: number): number =>
  steppedWait([5000, 10_000, 20_000, 30_000], attempt)

/** Waits of the sockets that listen in the background. */
export const eventsBackoffMs = (attempt: number): number =>
  backoff(attempt, { baseMs: 1000, maxExponent: 4, ceilingMs: 15_000 })

/** Waits, and reports the whole seconds left, now and every second. Returns a function that cancels it. */
export function countDown(
  clock: Clock,
  ms: number,
  tell: (seconds: number) => void,
  done: () => void,
): () => void {
  let seconds = Math.round(ms / 1000)
  const cancelWait = clock.after(ms, () => {
    cancelTicks()
    done()
  })
  const cancelTicks = every(clock, 1000, () => {
    seconds = Math.max(0, seconds - 1)
    tell(seconds)
  })
  tell(seconds)
  return () => {
    cancelWait()
    cancelTicks()
  }
}
