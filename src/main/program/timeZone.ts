import type { HostPower } from '@loomwell/desktop-host'
import type { Startable } from '@shared/startable'
import { every, type Clock } from '@shared/time/clock'

const MINUTE_MS = 60_000

/**
 * Follows the machine's clocks on a journey: Node.js stays in the time zone in which it was started, and would
 * name meetings by the clocks at home.
 */
export const createTimeZone = (clock: Clock, power: HostPower): Startable => ({
  start() {
    // Node.js asks the machine again whenever this is taken away, even if it was not there. Whoever has named
    // a time zone for the program means it.
    const askAgain = () => void (process.env.TZ || delete process.env.TZ)
    const endings = [every(clock, MINUTE_MS, askAgain), power.onResume(askAgain)]
    return () => endings.forEach((end) => end())
  },
})
