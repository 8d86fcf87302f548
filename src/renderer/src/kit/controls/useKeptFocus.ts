import { type RefObject, useEffect, useRef } from 'react'
import { recoverFocus } from './recoverFocus'
import { nextFrame } from '../lib/nextFrame'

interface Place {
  control: Element
  /** The row in which it stands, and which one of its list that is. */
  row: Element | null
  list: Element | null
  index: number
  group: Element | null
}

const CONTROL = ':is(button, input, select, textarea):not(:disabled), progress'

/**
 * Keeps the keyboard in its place: a field is disabled while it is saved, and what somebody has pressed may be gone
 * with what it did. A panel takes what this returns; one with a `tabIndex` has the focus itself when nothing is left near it.
 */
export function useKeptFocus(): RefObject<HTMLDivElement | null> {
  const ref = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const panel = ref.current
    if (!panel) return
    let last: Place | null = null
    let cancel: (() => void) | undefined

    function remember({ target }: FocusEvent) {
      if (target instanceof Element) last = placeOf(target)
    }
    /** A press on nothing takes the focus away on purpose. A dialog asks for this panel, which waits behind it. */
    function notePress({ target }: PointerEvent) {
      if (!(target instanceof Element) || target.closest('[role="dialog"]')) return
      const pressed = target.closest(CONTROL)
      last = pressed && panel?.contains(pressed) ? placeOf(pressed) : null
    }
    const observer = new MutationObserver(() => {
      cancel?.()
      cancel = nextFrame(() => {
        if (last) recoverFocus(findControl(panel, last))
      })
    })

    panel.addEventListener('focusin', remember)
    document.addEventListener('pointerdown', notePress, true)
    observer.observe(panel, { childList: true, subtree: true, attributeFilter: ['disabled'] })
    // Dialogs stand there, and some were opened by a control that was disabled by then.
    observer.observe(document.body, { childList: true })
    return () => {
      panel.removeEventListener('focusin', remember)
      document.removeEventListener('pointerdown', notePress, true)
      observer.disconnect()
      cancel?.()
    }
  }, [])
  return ref
}

function placeOf(control: Element): Place {
  const row = control.closest('li, .setting-row')
  const list = row?.parentElement ?? null
  const index = row && list ? [...list.children].indexOf(row) : 0
  return { control, row, list, index, group: control.closest('section') }
}

/** The control itself, else one of its row or of the row that has taken its place, else what is chosen or comes first. */
function findControl(panel: Element, { control, row, list, index, group }: Place): Element | null {
  if (control.isConnected) return control
  const neighbour = list?.isConnected && list.children[Math.min(index, list.children.length - 1)]
  const next = row?.isConnected ? row : neighbour
  return (
    (next && next.querySelector(CONTROL)) ||
    panel.querySelector('[data-list-entry][aria-current]') ||
    (panel.contains(group) && group?.querySelector(CONTROL)) ||
    (panel.hasAttribute('tabindex') ? panel : panel.querySelector(CONTROL))
  )
}
