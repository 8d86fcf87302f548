import { type RefObject, useEffect, useRef } from 'react'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { nextFrame } from '@renderer/kit/lib/nextFrame'

interface Place {
  control: HTMLElement
  /** The row in which it stands, and which one that is. */
  list: Element | null
  index: number
}

const CONTROL = ':is(button, input, select, textarea):enabled'

/**
 * Keeps the keyboard in its place: what somebody has pressed is disabled while a section is read again, and may be
 * gone with what it did. The section takes what this returns.
 */
export function useKeptFocus(): RefObject<HTMLDivElement | null> {
  const ref = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const section = ref.current
    if (!section) return
    let last: Place | null = null
    let cancel: (() => void) | undefined

    function remember({ target }: FocusEvent) {
      if (target instanceof HTMLElement) last = placeOf(target)
    }
    /** A press on nothing takes the focus away on purpose. */
    const forget = () => void (last = null)
    const observer = new MutationObserver(() => {
      cancel?.()
      cancel = nextFrame(() => {
        if (last) recoverFocus(findControl(section, last))
      })
    })

    section.addEventListener('focusin', remember)
    document.addEventListener('pointerdown', forget, true)
    observer.observe(section, { childList: true, subtree: true, attributeFilter: ['disabled'] })
    // Dialogs stand there, and some were opened by a control that was disabled by then.
    observer.observe(document.body, { childList: true })
    return () => {
      section.removeEventListener('focusin', remember)
      document.removeEventListener('pointerdown', forget, true)
      observer.disconnect()
      cancel?.()
    }
  }, [])
  return ref
}

function placeOf(control: HTMLElement): Place {
  const row = control.closest('li')
  const list = row?.parentElement ?? null
  return { control, list, index: row && list ? [...list.children].indexOf(row) : 0 }
}

/** The control itself, else one of the row that has taken its place, else what is chosen in the section. */
function findControl(section: Element, { control, index, list }: Place): Element | null {
  if (control.isConnected) return control
  const row = list?.isConnected ? list.children[Math.min(index, list.children.length - 1)] : null
  return (
    row?.querySelector(CONTROL) ??
    section.querySelector('[data-list-entry][aria-current]') ??
    section.querySelector(CONTROL)
  )
}
