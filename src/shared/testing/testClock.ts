import type { Clock } from '@shared/time/clock'

/** A clock that stands still until a test moves it. */
export interface TestClock extends Clock {
  /** Moves time on, running due timers in order and letting promises settle in between. */
  advance(ms: number): Promise<void>
  /** The waits that are still to come, in ms from now, soonest first. */
  pending(): number[]
}

export function createTestClock(start = Date.UTC(2026, 0, 5, 9)): TestClock {
  let time = start
  let timers: { at: number; run: () => void }[] = []
  const settle = async () => {
    for (let turn = 0; turn < 20; turn += 1) await Promise.resolve()
  }
  const nextDue = (until: number) =>
    timers
      .filter((timer) => timer.at <= until)
      .reduce<(typeof timers)[number] | null>(
        (soonest, timer) => (!soonest || timer.at < soonest.at ? timer : soonest),
        null,
      )
  return {
    now: () => time,
    monotonic: () => time - start,
    after(ms, run) {
      const timer = { at: time + Math.max(0, ms), run }
      timers.push(timer)
      return () => {
        timers = timers.filter((other) => other !== timer)
      }
    },
    async advance(ms) {
      const until = time + ms
      await settle()
      for (let due = nextDue(until); due; due = nextDue(until)) {
        const timer = due
        timers = timers.filter((other) => other !== timer)
        time = Math.max(time, timer.at)
        timer.run()
        await settle()
      }
      time = until
      await settle()
    },
    pending: () => timers.map((timer) => timer.at - time).sort((a, b) => a - b),
  }
}
