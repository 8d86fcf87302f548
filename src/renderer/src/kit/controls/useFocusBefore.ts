import { type FocusEvent, useEffect, useRef } from 'react'
import { recoverFocus } from './recoverFocus'

/**
 * For a failure that goes when somebody presses a button in it: the keyboard is then where it was before. Its element
 * takes what this returns as `onFocus`.
 */
export function useFocusBefore(): (event: FocusEvent) => void {
  const before = useRef<Element>(null)
  useEffect(() => () => recoverFocus(before.current), [])
  return ({ relatedTarget }) => (before.current = relatedTarget)
}
