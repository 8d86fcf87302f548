/*
 * Measures the entries after each committed change of order and animates those whose top offset
 * differs from the one kept in a ref by the previous run.
 */
import { type RefObject, useLayoutEffect, useRef } from 'react'

const GLIDE_MS = 160

/** Lets the entries of a list glide to their new places instead of jumping there. */
export function useGlide(list: RefObject<HTMLElement | null>, order: unknown) {
  const places = useRef(new Map<string, number>())
  useLayoutEffect(() => {
    const before = places.current
    const entries = list.current?.querySelectorAll<HTMLElement>('[data-notification]') ?? []
    const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches
    places.current = new Map()
    for (const entry of entries) {
      const id = entry.dataset['notification'] ?? ''
      const top = entry.offsetTop
      places.current.set(id, top)
      const from = before.get(id)
      // New entries have no former place and simply appear. The offsets above are recorded even
      // under reduced motion.
      if (from === undefined || from === top || isStill) continue
      // An entry that went from 120 to 40 starts at 80px, its former place.
      entry.animate([{ translate: `0 ${from - top}px` }, { translate: '0' }], {
        duration: GLIDE_MS,
        easing: 'cubic-bezier(0.2, 0, 0, 1)',
      })
    }
  }, [list, order])
}
