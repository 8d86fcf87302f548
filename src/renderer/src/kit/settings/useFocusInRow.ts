import { useLayoutEffect, useRef } from 'react'
import { recoverFocus } from '../controls/recoverFocus'

/**
 * A button may go with what it did; the keyboard stays in its row, at the first control that fits. The row takes what
 * this returns.
 */
export function useFocusInRow<Row extends HTMLElement>(control = 'button:enabled, progress') {
  const ref = useRef<Row>(null)
  const hasFocus = useRef(false)
  useLayoutEffect(() => {
    if (hasFocus.current) recoverFocus(ref.current?.querySelector(control))
  })
  return {
    ref,
    onFocus: () => void (hasFocus.current = true),
    onBlur: () => void (hasFocus.current = false),
  }
}
