import { useEffect, useState } from 'react'
import { type Clock, systemClock } from '@shared/time/clock'
import { followClock } from '../lib/followClock'

/** Turns true at that moment by itself. Null never passes. */
export function useHasPassed(instant: number | null, clock: Clock = systemClock): boolean {
  const [now, setNow] = useState(clock.now)
  const isOver = instant !== null && instant <= now
  useEffect(() => {
    if (instant === null || isOver) return
    const read = () => {
      if (instant <= clock.now()) setNow(clock.now())
    }
    const unfollow = followClock(clock, read)
    const cancel = clock.after(instant - clock.now(), read)
    return () => {
      unfollow()
      cancel()
    }
  }, [instant, isOver, clock])
  return isOver
}
