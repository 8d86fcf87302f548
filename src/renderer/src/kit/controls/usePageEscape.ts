import { useEffectEvent, useLayoutEffect } from 'react'
import { isComposing } from '../lib/isComposing'

/**
 * Takes an Escape that nothing on top of the page has taken, wherever the focus is. What `coversPage` takes it before
 * the page below can, where something would close unseen.
 */
export function usePageEscape(onEscape: () => void, { coversPage = false } = {}): void {
  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented || isComposing(event)) return
    // Held down, it was meant for what it has closed already.
    if (event.repeat) return
    if (coversPage) event.preventDefault()
    onEscape()
  })
  // A page that was loaded can be seen, and get keys, before `useEffect` runs.
  useLayoutEffect(() => {
    const listen = (event: KeyboardEvent) => handleKey(event)
    // The document hears of a key before the window does.
    const place: GlobalEventHandlers = coversPage ? document : window
    place.addEventListener('keydown', listen)
    return () => place.removeEventListener('keydown', listen)
  }, [coversPage])
}
