import { type RefObject, useLayoutEffect } from 'react'
import { pageZoom } from '../lib/pageZoom'
import { type FloatingMenuPlacement, placeFloatingMenu } from './floatingPlacement'

/** Keeps what floats over the page beside its anchor, or at a point of the window. */
export function useFloatingPlacement(
  menuRef: RefObject<HTMLElement | null>,
  anchorRef: RefObject<HTMLElement | null>,
  placement: FloatingMenuPlacement,
  at?: { x: number; y: number },
  /** What is longer scrolls, however much room there is. */
  longest = Infinity,
) {
  const x = at?.x
  const y = at?.y
  useLayoutEffect(() => {
    function update() {
      const menu = menuRef.current
      const anchor =
        x === undefined || y === undefined
          ? anchorRef.current?.getBoundingClientRect()
          : { left: x, right: x, top: y, bottom: y }
      if (!menu || !anchor) return
      const zoom = pageZoom()
      const { width, height } = menu.getBoundingClientRect()
      // As high as it would be without the limit that it may have already.
      const whole = Math.min(
        height + (menu.scrollHeight - menu.clientHeight) * zoom,
        longest * zoom,
      )
      const place = placeFloatingMenu(anchor, { width, height: whole }, placement)
      menu.style.left = `${place.left / zoom}px`
      menu.style.top = `${place.top / zoom}px`
      menu.style.maxHeight = `${Math.min(place.maxHeight / zoom, longest)}px`
    }
    update()
    window.addEventListener('resize', update)
    window.addEventListener('scroll', update, true)
    const grown = new ResizeObserver(update)
    if (menuRef.current) grown.observe(menuRef.current)
    return () => {
      grown.disconnect()
      window.removeEventListener('resize', update)
      window.removeEventListener('scroll', update, true)
    }
  }, [menuRef, anchorRef, x, y, placement, longest])
}
