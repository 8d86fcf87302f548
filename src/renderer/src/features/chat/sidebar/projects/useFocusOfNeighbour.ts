import { type FocusEvent, useEffect, useRef } from 'react'

/** Goes on with the next chat of a group when the one that has the focus leaves it, else with the group itself. */
export function useFocusOfNeighbour() {
  const group = useRef<HTMLLIElement>(null)
  const place = useRef(-1)
  const rows = () => [...(group.current?.querySelectorAll('.conversation-row') ?? [])]

  useEffect(() => {
    if (place.current < 0 || document.activeElement !== document.body) return
    const next = rows().at(place.current) ?? rows().at(-1) ?? group.current
    next?.querySelector('button')?.focus()
  })

  return {
    ref: group,
    onFocus({ target }: FocusEvent) {
      place.current = rows().findIndex((row) => row.contains(target))
    },
    // A row that is taken away says nothing of the kind.
    onBlur() {
      place.current = -1
    },
  }
}
