import { type RefObject, useEffect, useRef } from 'react'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'

/** Escape closes a panel beside the page, wherever the focus is. A person who opened it goes on in it. */
export function usePanelKeys(
  first: RefObject<HTMLElement | null>,
  takesFocus: boolean,
  onClose: () => void,
): void {
  useFocusReturn()
  const close = useRef(onClose)
  useEffect(() => {
    close.current = onClose
  })
  useEffect(() => {
    if (takesFocus) first.current?.focus()
  }, [first, takesFocus])
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.defaultPrevented && !event.isComposing) close.current()
    }
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [])
}
