const GAP = 8
const MARGIN = 8

interface Edge {
  left: number
  top: number
  bottom: number
}

/** Above the middle of the selection, or below it where there is no room, within the window. */
export function placeOverSelection(
  start: Edge,
  end: Edge,
  bar: { width: number; height: number },
): { left: number; top: number } {
  const middle = (start.left + end.left) / 2 - bar.width / 2
  const last = window.innerWidth - bar.width - MARGIN
  const above = start.top - bar.height - GAP
  return {
    left: Math.max(MARGIN, Math.min(middle, last)),
    top: above < MARGIN ? end.bottom + GAP : above,
  }
}
