import { type RefObject, useEffect, useRef } from 'react'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'

/** Gives the focus to the button that comes back when a form in its place closes. */
export function useFocusAfterForm(isFormOpen: boolean): RefObject<HTMLButtonElement | null> {
  const button = useRef<HTMLButtonElement>(null)
  const wasOpen = useRef(isFormOpen)
  useEffect(() => {
    const hasClosed = wasOpen.current && !isFormOpen
    wasOpen.current = isFormOpen
    if (hasClosed) recoverFocus(button.current)
  }, [isFormOpen])
  return button
}
