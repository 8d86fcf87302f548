import { useEffect, useState } from 'react'

/** How often the window has heard one of these events; for whatever is to be read again then. */
export function useEventCount(...names: string[]): number {
  const [count, setCount] = useState(0)
  const joined = names.join(' ')
  useEffect(() => {
    const add = () => setCount((current) => current + 1)
    const events = joined.split(' ')
    for (const name of events) window.addEventListener(name, add)
    return () => events.forEach((name) => window.removeEventListener(name, add))
  }, [joined])
  return count
}
