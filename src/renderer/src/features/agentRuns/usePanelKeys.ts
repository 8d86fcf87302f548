import { type RefObject, useEffect } from 'react'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import { usePageEscape } from '@renderer/kit/controls/usePageEscape'

/** Escape closes a panel beside the page, wherever the focus is. A person who opened it goes on in it. */
export function usePanelKeys(
  first: RefObject<HTMLElement | null>,
  takesFocus: boolean,
  onClose: () => void,
  findOpener?: () => HTMLElement | null,
): void {
  useFocusReturn(findOpener)
  usePageEscape(onClose)
  useEffect(() => {
    if (takesFocus) first.current?.focus()
  }, [first, takesFocus])
}
