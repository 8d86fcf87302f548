import { useEffect, useEffectEvent } from 'react'

/** Takes an Escape that nothing on top of the page has taken, wherever the focus is. */
export function usePageEscape(onEscape: () => void): void {
  const escape = useEffectEvent(onEscape)
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return
      // Held down, it was meant for what it has closed already.
      if (!event.repeat) escape()
    }
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [])
}
