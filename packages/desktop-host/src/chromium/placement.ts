import type { Rectangle, WindowSize } from '../host'

export interface Point {
  x: number
  y: number
}

/** Linux desktops draw the title bar above the place that the browser is given. */
export const TITLE_BAR_HEIGHT = process.platform === 'linux' ? 40 : 0

/**
 * Where the browser puts the first window of a kind, for want of anything better. The desktop may
 * have moved it down to make room for its title bar.
 */
const isUndecided = ({ x, y }: Point) => x === 10 && y >= 10 && y <= 10 + TITLE_BAR_HEIGHT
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
  let place = isUndecided(proposed) ? centre(size, screen) : proposed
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

/** As near as a window of this size can stand without being cut off at the right or the bottom. */
export function keepOnScreen(place: Point, size: WindowSize, screen: Rectangle): Point {
  const along = (at: number, start: number, length: number, needed: number) =>
    Math.min(at, start + Math.max(0, length - needed))
  const top = screen.y + TITLE_BAR_HEIGHT
  return {
    x: along(place.x, screen.x, screen.width, size.width),
    y: along(place.y, top, screen.height - TITLE_BAR_HEIGHT, size.height),
  }
}
