import { type RefObject, useEffect, useState } from 'react'
import { recoverFocus } from './recoverFocus'

/** Puts the focus on the dialog itself, so that Tab starts with its first control. */
export function focusContainer(event: Event) {
  event.preventDefault()
  if (event.currentTarget instanceof HTMLElement) event.currentTarget.focus()
}

/** Holds the focus in the dialog and in what was opened from it: menus and further dialogs, which follow it in the document. */
export function useHeldFocus(dialogRef: RefObject<HTMLElement | null>) {
  useEffect(() => {
    const dialog = dialogRef.current
    if (!dialog) return
    let last = dialog.contains(document.activeElement) ? document.activeElement : dialog
    let dropping: EventTarget | null = null

    function hold({ target }: FocusEvent) {
      if (!dialog || !(target instanceof HTMLElement)) return
      if (target !== dialog) dropping = null
      if (dialog.contains(target)) last = target
      else if (target.compareDocumentPosition(dialog) & Node.DOCUMENT_POSITION_FOLLOWING) {
        if (last instanceof HTMLElement) last.focus()
        if (document.activeElement === target) dialog.focus()
      }
    }

    /** A control that is removed or disabled drops the focus, and with it every key that follows. */
    function recover({ target, relatedTarget }: FocusEvent) {
      if (relatedTarget) return
      dropping = target
      queueMicrotask(() => recoverFocus(dialog))
    }

    /** A field that is disabled while it is saved has the focus again afterwards, to mend what was refused. */
    const observer = new MutationObserver(() => {
      if (document.activeElement !== dialog || !(dropping instanceof HTMLElement)) return
      if (dropping.isConnected && !dropping.matches(':disabled')) dropping.focus()
    })
    observer.observe(dialog, { attributeFilter: ['disabled'], subtree: true })

    document.addEventListener('focusin', hold)
    dialog.addEventListener('focusout', recover)
    return () => {
      document.removeEventListener('focusin', hold)
      dialog.removeEventListener('focusout', recover)
      observer.disconnect()
    }
  }, [dialogRef])
}

/** What had the focus before each dialog. */
const openers = new WeakMap<Element, Element | null>()

/** Where a dialog was opened from a dialog that is gone, such as the one shown while it loaded, that one's opener. */
function findOpener(opener: Element | null): Element | null {
  if (!opener || opener.isConnected) return opener
  const dialog = opener.closest('[role="dialog"]')
  return dialog && findOpener(openers.get(dialog) ?? null)
}

/** Gives the focus back when the dialog closes, unless someone has moved it meanwhile. */
export function useReturnFocus(
  dialogRef: RefObject<HTMLElement | null>,
  returnFocusRef?: RefObject<HTMLElement | null>,
) {
  // Read while rendering: a field with `autoFocus` has the focus before the first effect runs.
  const [opener] = useState(() => document.activeElement)
  useEffect(() => {
    if (dialogRef.current) openers.set(dialogRef.current, opener)
  }, [dialogRef, opener])
  return (event: Event) => {
    event.preventDefault()
    recoverFocus(returnFocusRef?.current ?? findOpener(opener))
  }
}
