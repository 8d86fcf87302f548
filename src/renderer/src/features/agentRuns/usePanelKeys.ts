import { type RefObject, useEffect, useEffectEvent } from 'react'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'

/** Escape closes a panel beside the page, wherever the focus is. A person who opened it goes on in it. */
export function usePanelKeys(
  first: RefObject<HTMLElement | null>,
  takesFocus: boolean,
  onClose: () => void,
  findOpener?: () => HTMLElement | null,
): void {
  useFocusReturn(findOpener)
  const close = useEffectEvent(onClose)
  useEffect(() => {
    if (takesFocus) first.current?.focus()
  }, [first, takesFocus])
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return
      // Held down, it was meant for what it has closed already.
      if (!event.repeat) close()
    }
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [])
}
