import { useEffect, useState } from 'react'

const SECOND_MS = 1000

/** The current time, read anew every second while `isRunning`; then it stands still. */
export function useClock(isRunning: boolean): number {
  const [nowMs, setNowMs] = useState(Date.now)

  useEffect(() => {
    if (!isRunning) return
    const read = () => setNowMs(Date.now())
    read()
    const timer = setInterval(read, SECOND_MS)
    return () => clearInterval(timer)
  }, [isRunning])

  return nowMs
}
