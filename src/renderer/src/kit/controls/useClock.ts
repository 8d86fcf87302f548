import { useEffect, useState } from 'react'
import { type Clock, systemClock } from '@shared/time/clock'
import { followClock } from '../lib/followClock'

const SECOND_MS = 1000

/**
 * The current time, read anew with every second while `isRunning`; then it stands still. Where only minutes are shown,
 * `stepMs` spares the rest.
 */
export function useClock(
  isRunning: boolean,
  stepMs = SECOND_MS,
  clock: Clock = systemClock,
): number {
  const [nowMs, setNowMs] = useState(clock.now)

  useEffect(() => {
    if (!isRunning) return
    const stepOf = (time: number) => Math.floor(time / stepMs)
    return followClock(clock, () => {
      const now = clock.now()
      setNowMs((before) => (stepOf(before) === stepOf(now) ? before : now))
    })
  }, [isRunning, stepMs, clock])

  return nowMs
}
