import { setImmediate } from 'node:timers/promises'
import type { DeploymentClock } from './clock.ts'

/** A clock that can go back, so that what happened before the first visit really happens. */
export interface PastClock extends DeploymentClock {
  /** Goes back to a moment and lets everything happen that follows from there, without waiting for it. */
  relive(from: number, begin: () => void): Promise<void>
}

interface Timer {
  at: number
  run: () => void
}

export function createPastClock(clock: DeploymentClock): PastClock {
  let past: { now: number; timers: Timer[] } | null = null
  return {
    now: () => past?.now ?? clock.now(),
    after(ms, run) {
      if (!past) return clock.after(ms, run)
      const { now, timers } = past
      const timer = { at: now + ms, run }
      timers.push(timer)
      return () => {
        if (timers.includes(timer)) timers.splice(timers.indexOf(timer), 1)
      }
    },
    async relive(from, begin) {
      const life = { now: from, timers: [] as Timer[] }
      past = life
      begin()
      await setImmediate()
      while (life.timers.length > 0) {
        const next = life.timers.reduce((one, other) => (other.at < one.at ? other : one))
        life.timers.splice(life.timers.indexOf(next), 1)
        life.now = next.at
        next.run()
        // Whatever waited for this timer comes to its next wait.
        await setImmediate()
      }
      past = null
    },
  }
}
