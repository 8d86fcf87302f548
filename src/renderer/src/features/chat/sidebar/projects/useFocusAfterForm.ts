import { type RefObject, useEffect, useRef } from 'react'

/** Gives the focus to the button that comes back when a form in its place closes. */
export function useFocusAfterForm(isFormOpen: boolean): RefObject<HTMLButtonElement | null> {
  const button = useRef<HTMLButtonElement>(null)
  const wasOpen = useRef(isFormOpen)
  useEffect(() => {
    const hasClosed = wasOpen.current && !isFormOpen
    wasOpen.current = isFormOpen
    if (hasClosed && document.activeElement === document.body) button.current?.focus()
  }, [isFormOpen])
  return button
}
