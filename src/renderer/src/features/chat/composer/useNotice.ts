import { useCallback, useEffect, useState } from 'react'

const NOTICE_MS = 5000

/** A text that goes away by itself, five seconds after it was shown last. */
export function useNotice(): [text: string | null, show: (text: string) => void] {
  const [notice, setNotice] = useState<{ text: string } | null>(null)
  useEffect(() => {
    if (!notice) return
    const timer = setTimeout(() => setNotice(null), NOTICE_MS)
    return () => clearTimeout(timer)
  }, [notice])
  return [notice?.text ?? null, useCallback((text) => setNotice({ text }), [])]
}
