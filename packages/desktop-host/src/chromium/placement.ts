import type { Rectangle, WindowSize } from '../host'

export interface Point {
  x: number
  y: number
}

/** What a window has to know of others to find its place. */
export interface Neighbourhood {
  /** Where they stand. */
  taken(): readonly Point[]
  /** Where the last one of this kind stood when it closed. */
  lastOf(kind: string): Point | undefined
}

/** Linux desktops draw the title bar above the place that the browser is given. */
export const TITLE_BAR_HEIGHT = process.platform === 'linux' ? 40 : 0

/**
 * Where the browser puts the first window of a kind, for want of anything better: beside the panels, if the desktop has
 * any there. It may have moved the window up or down to show as much of it as fits, title bar included.
 */
const isUndecided = ({ x, y }: Point, room: Rectangle) => x === room.x + 10 && y <= room.y + 10
const STEP = 32

/**
 * A window comes back where its kind stood last, at first in the middle of the screen, and always
 * beside the windows that stand there already, as far as the screen allows.
 */
export function choosePlace(
  proposed: Point,
  size: WindowSize,
  room: Rectangle,
  taken: readonly Point[],
): Point {
  let place = isUndecided(proposed, room) ? centre(size, room) : proposed
  const isTaken = () =>
    taken.some(({ x, y }) => Math.abs(x - place.x) < STEP && Math.abs(y - place.y) < STEP)
  for (let step = 0; step < taken.length && isTaken(); step++) {
    place = { x: place.x + STEP, y: place.y + STEP }
  }
  return keepInside(place, size, room)
}

export const centre = (size: WindowSize, { x, y, width, height }: Rectangle): Point => ({
  x: Math.round(x + Math.max(0, width - size.width) / 2),
  y: Math.round(y + Math.max(0, height - size.height) / 2),
})

export const centreOf = ({ x, y, width, height }: Rectangle): Point => ({
  x: x + width / 2,
  y: y + height / 2,
})

export const isInside = (point: Point, { x, y, width, height }: Rectangle): boolean =>
  point.x >= x && point.x < x + width && point.y >= y && point.y < y + height

/** The part of the screen that pages can take. */
export const roomForPages = ({ x, y, width, height }: Rectangle): Rectangle => ({
  x,
  y: y + TITLE_BAR_HEIGHT,
  width,
  height: height - TITLE_BAR_HEIGHT,
})

export const fit = (size: WindowSize, room: Rectangle): WindowSize => ({
  width: Math.min(size.width, room.width),
  height: Math.min(size.height, room.height),
})

/** The nearest place where all of the window can be seen. */
export function keepInside(place: Point, size: WindowSize, room: Rectangle): Point {
  const along = (at: number, start: number, length: number, needed: number) =>
    Math.max(start, Math.min(at, start + length - needed))
  return {
    x: along(place.x, room.x, room.width, size.width),
    y: along(place.y, room.y, room.height, size.height),
  }
}

/** A screen as the browser tells of it. */
export interface ScreenInfo extends Record<'left' | 'top' | 'width' | 'height', number> {
  availLeft: number
  availTop: number
  availWidth: number
  availHeight: number
}

/** The work area of the screen that a point is on, or of the one that is least far away. */
export function nearestWorkArea(screens: readonly ScreenInfo[], point: Point): Rectangle {
  const outside = (at: number, start: number, length: number) =>
    Math.max(start - at, 0, at - (start + length - 1))
  const distance = ({ left, top, width, height }: ScreenInfo) =>
    Math.hypot(outside(point.x, left, width), outside(point.y, top, height))
  const [nearest] = [...screens].sort((one, other) => distance(one) - distance(other))
  if (!nearest) throw new Error('There is no screen.')
  const { availLeft: x, availTop: y, availWidth: width, availHeight: height } = nearest
  return { x, y, width, height }
}
