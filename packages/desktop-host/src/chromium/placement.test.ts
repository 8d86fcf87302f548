import { expect, it } from 'vitest'
import { choosePlace } from './placement'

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
