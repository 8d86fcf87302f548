/*
 * Keeps the current time in component state and renews it by a timer that sets itself again at
 * each turn of the minute.
 */
import { useEffect, useState } from 'react'
import type { Clock } from '@shared/time/clock'
import { usePlatform } from '@renderer/services/session/platform'

const MINUTE_MS = 60_000

/** The time, anew with each minute that the clocks show. */
export function useNow(): number {
  const { clock } = usePlatform()
  const [now, setNow] = useState(clock.now)
  useEffect(() => followMinutes(clock, setNow), [clock])
  return now
}

function followMinutes(clock: Clock, tell: (now: number) => void): () => void {
  let cancel = () => {}
  function tick() {
    const now = clock.now()
    tell(now)
    // At 45 seconds past, this waits 15; measuring anew each time keeps delays from adding up.
    cancel = clock.after(MINUTE_MS - (now % MINUTE_MS), tick)
  }
  tick()
  return () => cancel()
}
