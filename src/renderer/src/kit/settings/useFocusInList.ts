import { type FocusEvent, useLayoutEffect, useRef } from 'react'
import { recoverFocus } from '../controls/recoverFocus'

/** A row may go with what it did; the keyboard stays in its place. The list takes what this returns. */
export function useFocusInList<List extends HTMLElement>() {
  const ref = useRef<List>(null)
  const place = useRef(-1)
  useLayoutEffect(() => {
    const rows = ref.current?.children
    if (!rows || place.current < 0) return
    const row = rows[Math.min(place.current, rows.length - 1)]
    recoverFocus(row?.querySelector('button:enabled'))
  })
  return {
    ref,
    onFocus({ currentTarget, target }: FocusEvent<List>) {
      place.current = [...currentTarget.children].findIndex((row) => row.contains(target))
    },
    onBlur: () => void (place.current = -1),
  }
}
