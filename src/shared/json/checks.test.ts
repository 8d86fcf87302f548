import { expect, it } from 'vitest'
import { exactly, filledText, listOf, nullable, oneOf, wholeNumber } from './checks'

const page = exactly(
  { items: listOf(filledText, 2), total: wholeNumber(0, 9), next: nullable(filledText) },
  { order: oneOf(['up', 'down']) },
)
const sound = { items: ['a'], total: 1, next: null }

it.each([
  ['the required keys alone', sound, true],
  ['a sound optional key', { ...sound, order: 'up' }, true],
  ['a whole number written with a fraction of zero', { ...sound, total: 1.0 }, true],
  ['an unknown key', { ...sound, trace: 1 }, false],
  ['a key named like a member of every object', { ...sound, constructor: 'x' }, false],
  ['an optional key with a wrong value', { ...sound, order: 'left' }, false],
  ['a missing key', { items: [], total: 0 }, false],
  ['a number beyond its limit', { ...sound, total: 10 }, false],
  ['a number in a text', { ...sound, total: '1' }, false],
  ['a list that is too long', { ...sound, items: ['a', 'b', 'c'] }, false],
  ['an empty text', { ...sound, next: '' }, false],
  ['a list', [sound], false],
  ['null', null, false],
])('judges %s', (_, value, expected) => {
  expect(page(value)).toBe(expected)
})
