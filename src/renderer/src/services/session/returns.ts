import { createEventBus } from '@renderer/kit/lib/eventBus'
import type { Clock } from '@shared/time/clock'

/** Tells the address of a deployment that answers again after a break, or may do so on a network that is back. */
export const returns = createEventBus<string>('loomwell:returns')

/** Waits double, so that nothing waits for long after a short break; a fault of one request ends none at all. */
const BREAK_MS = 3000
/** What has waited comes back one after the other. */
const SPREAD_MS = 1000

/** Hears of every request to a deployment whether it was reached. */
export function watchReturns(apiBase: string, clock: Clock) {
  let awaySince: number | null = null
  return (isReached: boolean) => {
    const since = awaySince
    awaySince = isReached ? null : (since ?? clock.monotonic())
    if (isReached && since !== null && clock.monotonic() - since >= BREAK_MS) {
      returns.dispatch(apiBase)
    }
  }
}

/** For whatever asks again after a failure: its waits end as soon as a deployment is back. */
export const untilReturn = (clock: Clock): Clock => ({
  ...clock,
  after(ms, run) {
    const finish = () => {
      end()
      run()
    }
    let cancel = clock.after(ms, finish)
    const stopListening = returns.listen(() => {
      stopListening()
      cancel()
      cancel = clock.after(Math.random() * Math.min(ms, SPREAD_MS), finish)
    })
    function end() {
      stopListening()
      cancel()
    }
    return end
  },
})
