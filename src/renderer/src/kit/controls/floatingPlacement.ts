export interface AnchorBox {
  readonly top: number
  readonly bottom: number
  readonly left: number
  readonly right: number
}

export const FLOATING_MENU_VIEWPORT_PADDING = 8
const GAP_BELOW = 6
const GAP_BESIDE = 8

/** A menu opens upward when the room below its anchor is too short and there is more above. */
export function shouldOpenFloatingMenuUpward(anchor: AnchorBox, menuHeight: number): boolean {
  const roomBelow = window.innerHeight - anchor.bottom
  return roomBelow < menuHeight && anchor.top > roomBelow
}

function clampFloatingMenuLeft(left: number, menuWidth: number): number {
  return clampInside(left, menuWidth, window.innerWidth)
}

/**
 * `below` lines the right edges of menu and anchor up, `under` the left ones, as does `above`; `beside`
 * stands to the right.
 */
export type FloatingMenuPlacement = 'below' | 'under' | 'above' | 'beside'

export function placeFloatingMenu(
  anchor: AnchorBox,
  menu: { width: number; height: number },
  placement: FloatingMenuPlacement,
): { left: number; top: number; maxHeight: number } {
  if (placement === 'beside') {
    return {
      left: clampFloatingMenuLeft(anchor.right + GAP_BESIDE, menu.width),
      top: clampInside(anchor.top, menu.height, window.innerHeight),
      maxHeight: window.innerHeight - 2 * FLOATING_MENU_VIEWPORT_PADDING,
    }
  }
  const isAbove = opensUpward(anchor, menu.height, placement)
  const edge = isAbove ? anchor.top - GAP_BELOW : anchor.bottom + GAP_BELOW
  // Never over its anchor, where the second press of a double click would choose an entry.
  const room = isAbove ? edge : window.innerHeight - edge
  const maxHeight = Math.max(0, room - FLOATING_MENU_VIEWPORT_PADDING)
  return {
    left: clampFloatingMenuLeft(
      placement === 'below' ? anchor.right - menu.width : anchor.left,
      menu.width,
    ),
    top: isAbove ? edge - Math.min(menu.height, maxHeight) : edge,
    maxHeight,
  }
}

function opensUpward(anchor: AnchorBox, height: number, placement: FloatingMenuPlacement): boolean {
  const fitsAbove = anchor.top - GAP_BELOW - height >= FLOATING_MENU_VIEWPORT_PADDING
  return (placement === 'above' && fitsAbove) || shouldOpenFloatingMenuUpward(anchor, height)
}

/** Keeps the margin at both ends; what is too long for the window begins at its start. */
function clampInside(start: number, length: number, available: number): number {
  const last = available - length - FLOATING_MENU_VIEWPORT_PADDING
  return Math.max(FLOATING_MENU_VIEWPORT_PADDING, Math.min(start, last))
}
