import { type AnchorBox, FLOATING_MENU_VIEWPORT_PADDING as MARGIN } from './floatingPlacement'

export type TooltipPlacement = 'above' | 'right'

interface Size {
  readonly width: number
  readonly height: number
}

const MAX_WIDTH = 480
const GAP = 6
/** Less room than this beside the anchor, and the text goes above or below it. */
const MIN_ROOM_RIGHT = 112
/** An anchor nearer to the top of the window gets its text below. */
const MIN_ROOM_ABOVE = 80

/** Where a tooltip of the measured size stands in the window, beside its anchor. */
export function placeTooltip(
  anchor: AnchorBox,
  tooltip: Size,
  viewport: Size,
  placement: TooltipPlacement,
): { left: number; top: number } {
  if (placement === 'right' && fitsRight(anchor, viewport)) {
    return { left: anchor.right + GAP, top: (anchor.top + anchor.bottom - tooltip.height) / 2 }
  }
  return {
    left: Math.max(MARGIN, Math.min(anchor.left, viewport.width - tooltip.width - MARGIN)),
    top: anchor.top < MIN_ROOM_ABOVE ? anchor.bottom + GAP : anchor.top - GAP - tooltip.height,
  }
}

export function tooltipMaxWidth(
  anchor: AnchorBox,
  viewport: Size,
  placement: TooltipPlacement,
): number {
  const width = Math.min(MAX_WIDTH, viewport.width - 2 * MARGIN)
  if (placement !== 'right' || !fitsRight(anchor, viewport)) return width
  return Math.min(width, viewport.width - anchor.right - GAP - MARGIN)
}

function fitsRight(anchor: AnchorBox, viewport: Size): boolean {
  return viewport.width - anchor.right >= MIN_ROOM_RIGHT
}
