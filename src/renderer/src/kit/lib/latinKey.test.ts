/*
 * A key outside printable ASCII is read by its code, where 75 is K.
 */
import { expect, it } from 'vitest'
import { latinKey } from './latinKey'

it.each([
  ['a Latin keyboard', 'K', 'k'],
  ['a Cyrillic one', 'л', 'k'],
  ['an Arabic one', 'ن', 'k'],
])('knows the letter of a shortcut on %s', (_, key, letter) => {
  expect(latinKey({ key, keyCode: 75 })).toBe(letter)
})
