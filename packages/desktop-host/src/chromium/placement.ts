import type { Rectangle, WindowSize } from '../host'

export interface Point {
  x: number
  y: number
}

/** Where the browser puts the first window of a kind, for want of anything better. */
const UNDECIDED: Point = { x: 10, y: 10 }
const STEP = 32

/**
 * A window comes back where its kind stood last, at first in the middle of the screen, and always
 * beside the windows that stand there already.
 */
export function choosePlace(
  proposed: Point,
  size: WindowSize,
  screen: Rectangle,
  taken: readonly Point[],
): Point {
  const isUndecided = proposed.x === UNDECIDED.x && proposed.y === UNDECIDED.y
  let place = isUndecided ? centre(size, screen) : proposed
  const isTaken = () =>
    taken.some(({ x, y }) => Math.abs(x - place.x) < STEP && Math.abs(y - place.y) < STEP)
  for (let step = 0; step < taken.length && isTaken(); step++) {
    place = { x: place.x + STEP, y: place.y + STEP }
  }
  return place
}

export const centre = (size: WindowSize, { x, y, width, height }: Rectangle): Point => ({
  x: Math.round(x + Math.max(0, width - size.width) / 2),
  y: Math.round(y + Math.max(0, height - size.height) / 2),
})
