import { expect, it } from 'vitest'
import { choosePlace, keepInside, nearestWorkArea } from './placement'

const screen = { x: 0, y: 30, width: 1280, height: 770 }
const size = { width: 680, height: 640 }

it.each([
  ['in the middle when its kind never stood anywhere', { x: 10, y: 10 }, [], { x: 300, y: 95 }],
  ['where its kind stood last', { x: 50, y: 60 }, [], { x: 50, y: 60 }],
  ['beside a window that stands there', { x: 50, y: 60 }, [{ x: 49, y: 80 }], { x: 82, y: 92 }],
  [
    'beside all that step aside already',
    { x: 50, y: 60 },
    [
      { x: 50, y: 60 },
      { x: 82, y: 92 },
    ],
    { x: 114, y: 124 },
  ],
])('puts a window %s', (_case, proposed, taken, place) => {
  expect(choosePlace(proposed, size, screen, taken)).toEqual(place)
})

it('puts the first window of a kind in the middle also between panels', () => {
  const room = { x: 48, y: 67, width: 1232, height: 733 }
  expect(choosePlace({ x: 58, y: 56 }, size, room, [])).toEqual({ x: 324, y: 114 })
})

it('brings a window back to where all of it can be seen', () => {
  const grown = { width: 1100, height: 700 }
  expect(keepInside({ x: 100, y: 75 }, grown, screen)).toEqual({ x: 100, y: 75 })
  expect(keepInside({ x: 330, y: 110 }, grown, screen)).toEqual({ x: 180, y: 100 })
  expect(keepInside({ x: -20, y: 0 }, { width: 1400, height: 740 }, screen)).toEqual({
    x: 0,
    y: 30,
  })
})

it.each([
  [{ x: 1600, y: 10 }, 1500],
  [{ x: 700, y: 900 }, 0],
  [{ x: 9000, y: -50 }, 1500],
])('finds the screen nearest to %o', (point, left) => {
  const screenAt = (at: number, height: number) => ({
    left: at,
    top: 0,
    width: 1500,
    height,
    availLeft: at,
    availTop: 30,
    availWidth: 1500,
    availHeight: height - 30,
  })
  const found = nearestWorkArea([screenAt(0, 800), screenAt(1500, 1200)], point)
  expect(found).toMatchObject({ x: left, y: 30 })
})
