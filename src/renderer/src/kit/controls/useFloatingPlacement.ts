import { type RefObject, useLayoutEffect } from 'react'
import { pageZoom } from '../lib/pageZoom'
import { type FloatingMenuPlacement, placeFloatingMenu } from './floatingPlacement'

/** Keeps what floats over the page beside its anchor, or at a point of the window. */
export function useFloatingPlacement(
  menuRef: RefObject<HTMLElement | null>,
  anchorRef: RefObject<HTMLElement | null>,
  placement: FloatingMenuPlacement,
  at?: { x: number; y: number },
) {
  const x = at?.x
  const y = at?.y
  useLayoutEffect(() => {
    function place() {
      const menu = menuRef.current
      const anchor =
        x === undefined || y === undefined
          ? anchorRef.current?.getBoundingClientRect()
          : { left: x, right: x, top: y, bottom: y }
      if (!menu || !anchor) return
      const { left, top } = placeFloatingMenu(anchor, menu.getBoundingClientRect(), placement)
      menu.style.left = `${left / pageZoom()}px`
      menu.style.top = `${top / pageZoom()}px`
    }
    place()
    window.addEventListener('resize', place)
    window.addEventListener('scroll', place, true)
    const grown = new ResizeObserver(place)
    if (menuRef.current) grown.observe(menuRef.current)
    return () => {
      grown.disconnect()
      window.removeEventListener('resize', place)
      window.removeEventListener('scroll', place, true)
    }
  }, [menuRef, anchorRef, x, y, placement])
}
