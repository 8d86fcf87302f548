/*
 * Checks that look-alike letters become digits, other characters vanish and length stops at eight.
 */
import { expect, it } from 'vitest'
import { normalizePasswordResetCode } from './passwordResetCode'

it.each([
  ['abo-i 2z9kx7q', 'AB012Z9K'],
  ['ß – ü', 'SS'],
  ['', ''],
])('reads %j as %j', (typed, code) => {
  expect(normalizePasswordResetCode(typed)).toBe(code)
})
