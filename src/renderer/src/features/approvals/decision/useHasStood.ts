import { useEffect, useState } from 'react'

/** A hand that is on its way to a button takes no longer. */
const NOTICED_AFTER_MS = 500

/** False for a moment after a text has changed, so that nobody says yes to words that they cannot have seen. */
export function useHasStood(text: string): boolean {
  const [noticed, setNoticed] = useState(text)
  useEffect(() => {
    if (noticed === text) return
    const timer = setTimeout(() => setNoticed(text), NOTICED_AFTER_MS)
    return () => clearTimeout(timer)
  }, [noticed, text])
  return noticed === text
}
