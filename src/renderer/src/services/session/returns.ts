import { createEventBus } from '@renderer/kit/lib/eventBus'
import type { Clock } from '@shared/time/clock'

/** Tells the address of a deployment that answers again after a break, or may do so on a network that is back. */
export const returns = createEventBus<string>('loomwell:returns')

/** Waits double, so that nothing waits for long after a short break; a fault of one request ends none at all. */
const BREAK_MS = 3000
/** What has waited comes back one after the other. */
const SPREAD_MS = 1000

/** Hears of every request or connection to a deployment whether it was reached. */
export function watchReturns(apiBase: string, clock: Clock) {
  /** The first and the last request that has failed since one was answered. */
  let failures: { first: number; last: number } | null = null
  return (isReached: boolean) => {
    const known = failures
    const now = clock.monotonic()
    failures = isReached ? null : { first: known?.first ?? now, last: now }
    if (isReached && known && known.last - known.first >= BREAK_MS) returns.dispatch(apiBase)
  }
}

let count = 0
returns.listen(() => void (count += 1))

/**
 * For whatever asks again after a failure: its waits end as soon as a deployment is back. Call it before the request:
 * one that was lost on its way is given up long after that, and then waits no more.
 */
export function untilReturn(clock: Clock): Clock {
  const before = count
  return {
    ...clock,
    after(ms, run) {
      const finish = () => {
        end()
        run()
      }
      const finishSoon = () => clock.after(Math.random() * Math.min(ms, SPREAD_MS), finish)
      let cancel = count === before ? clock.after(ms, finish) : finishSoon()
      const stopListening = returns.listen(() => {
        stopListening()
        cancel()
        cancel = finishSoon()
      })
      function end() {
        stopListening()
        cancel()
      }
      return end
    },
  }
}
