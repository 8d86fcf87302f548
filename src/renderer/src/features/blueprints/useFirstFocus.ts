import { type RefObject, useEffect } from 'react'

const CONTROL = ':is(button, input):not(:disabled, [aria-disabled="true"])'

/** Gives the focus to the first control of a view that begins, unless somebody has moved on already. */
export function useFirstFocus(place: RefObject<HTMLElement | null>, isWanted = true): void {
  useEffect(() => {
    const { activeElement } = document
    const isFree = activeElement === document.body || activeElement?.role === 'dialog'
    if (!isWanted || !isFree) return
    const start = place.current
    const control = start?.matches(CONTROL) ? start : start?.querySelector<HTMLElement>(CONTROL)
    control?.focus()
    // As by Tab: what is typed takes the place of what stands there.
    if (control instanceof HTMLInputElement) control.select()
  }, [place, isWanted])
}
