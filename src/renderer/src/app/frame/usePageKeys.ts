import { useEffect, useRef } from 'react'
import { isMac } from '@renderer/kit/lib/isMac'
import { useNavigate } from '@renderer/kit/router/Router'
import { focusPage } from './focusPage'

/** The same keys as in a browser, which the window of the program keeps from its own. */
function historyStep({ key, altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent): -1 | 1 | null {
  if (key === 'BrowserBack') return -1
  if (key === 'BrowserForward') return 1
  if (ctrlKey || shiftKey || (isMac() ? altKey || !metaKey : metaKey || !altKey)) return null
  if (key === (isMac() ? '[' : 'ArrowLeft')) return -1
  return key === (isMac() ? ']' : 'ArrowRight') ? 1 : null
}

/** Lets people go back and forward by keys, where no browser does it. */
export function useHistoryKeys(isOn: boolean): void {
  const navigate = useNavigate()
  useEffect(() => {
    if (!isOn) return
    function onKeyDown(event: KeyboardEvent) {
      const step = historyStep(event)
      if (step === null || event.defaultPrevented) return
      event.preventDefault()
      navigate(step)
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [isOn, navigate])
}

/** The control that opened another page may be gone with its own: the keyboard goes on in the new one. */
export function useFocusInPage(path: string): void {
  const before = useRef(path)
  useEffect(() => {
    if (before.current === path) return
    before.current = path
    focusPage('kept')
  }, [path])
}
