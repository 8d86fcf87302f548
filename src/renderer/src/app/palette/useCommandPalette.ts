import { useCallback, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { closeFloatingLayers } from '@renderer/kit/controls/useFloatingLayer'
import { shortcutLetter } from '@renderer/kit/lib/shortcutLetter'
import { takesText } from '@renderer/kit/lib/takesText'

/** Ctrl or Cmd with K, or Ctrl with Shift and P. */
function isChord(event: KeyboardEvent): boolean {
  const { ctrlKey, metaKey, shiftKey, altKey } = event
  if (altKey) return false
  const letter = shortcutLetter(event)
  if (letter === 'K') return ctrlKey || metaKey
  return letter === 'P' && ctrlKey && shiftKey && !metaKey
}

/** The keys belong to the recorder of a shortcut, or to whoever writes in a dialog. */
function areKeysTaken(): boolean {
  if (document.querySelector('.hotkey-recorder--recording')) return true
  const focused = document.activeElement
  return takesText(focused) && focused.closest('[role="dialog"]') !== null
}

/** Opens the command palette by its keys or a button, and gives the focus back when it closes. */
export function useCommandPalette() {
  const [isOpen, setIsOpen] = useState(false)
  const opener = useRef<Element | null>(null)

  const open = useCallback(() => {
    // The entry of a menu that has the focus goes with its menu.
    closeFloatingLayers()
    opener.current = document.activeElement
    setIsOpen(true)
  }, [])

  const close = useCallback(() => {
    // The dialog holds the focus until it is gone, and what opens next wants to return it to the page.
    flushSync(() => setIsOpen(false))
    if (opener.current instanceof HTMLElement) opener.current.focus()
    opener.current = null
  }, [])

  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      if (!isChord(event) || areKeysTaken()) return
      event.preventDefault()
      if (isOpen) setIsOpen(false)
      else open()
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [isOpen, open])

  return { isOpen, open, close }
}
