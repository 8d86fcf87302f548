/*
 * Checks the axis marks: a peak of 41 is just over 40, so the top becomes 80.
 */
import { expect, it } from 'vitest'
import { marksFor } from './scale'

it.each([
  [0, [4, 3, 2, 1, 0]],
  [4, [4, 3, 2, 1, 0]],
  [5, [8, 6, 4, 2, 0]],
  [41, [80, 60, 40, 20, 0]],
  [100, [200, 150, 100, 50, 0]],
  [12_000, [20_000, 15_000, 10_000, 5000, 0]],
])('marks an axis for up to %i', (peak, marks) => {
  expect(marksFor(peak)).toEqual(marks)
})
