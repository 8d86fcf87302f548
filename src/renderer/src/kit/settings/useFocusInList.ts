import { type FocusEvent, useLayoutEffect, useRef } from 'react'
import { recoverFocus } from '../controls/recoverFocus'

/**
 * A row may go with what it did; the keyboard stays in its place, or goes on at the first button of the section when
 * no row is left. The list takes what this returns.
 */
export function useFocusInList<List extends HTMLElement>() {
  const ref = useRef<List>(null)
  const place = useRef(-1)
  useLayoutEffect(() => {
    const rows = ref.current?.children
    if (!rows || place.current < 0) return
    const row = rows[Math.min(place.current, rows.length - 1)]
    const next = row ?? ref.current?.closest('section')
    recoverFocus(next?.querySelector('button:enabled'))
  })
  return {
    ref,
    onFocus({ currentTarget, target }: FocusEvent<List>) {
      place.current = [...currentTarget.children].findIndex((row) => row.contains(target))
    },
    onBlur: () => void (place.current = -1),
  }
}
