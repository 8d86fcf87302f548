import { useEffect, useState } from 'react'

/** The longest wait that a timer can be set to. */
const MAX_DELAY_MS = 2 ** 31 - 1

/** Turns true at that moment by itself. Null never passes. */
export function useHasPassed(instant: number | null): boolean {
  const [now, setNow] = useState(Date.now)
  const isOver = instant !== null && instant <= now
  useEffect(() => {
    if (instant === null || isOver) return
    const delay = Math.min(Math.max(instant - Date.now(), 0), MAX_DELAY_MS)
    const timer = setTimeout(() => setNow(Date.now()), delay)
    return () => clearTimeout(timer)
  }, [instant, isOver, now])
  return isOver
}
