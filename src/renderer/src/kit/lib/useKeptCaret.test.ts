/*
 * Checks where the caret lands once the text around it has changed.
 */
import { expect, it } from 'vitest'
import { placeInChanged } from './useKeptCaret'

/** The caret is a bar. */
const move = (before: string, after: string) => {
  const place = placeInChanged(before.replace('|', ''), after, before.indexOf('|'))
  return `${after.slice(0, place)}|${after.slice(place)}`
}

// In the fourth row the common start is 3 and no common end is left, so a caret at 7, within the
// removed words, falls back to 3.
it.each([
  ['a wo| b', 'a wo b, and more', 'a wo| b, and more'],
  ['a wo| b', 'first, a wo b', 'first, a wo| b'],
  ['a wo|', 'a wo', 'a wo|'],
  ['one two| three', 'one', 'one|'],
  ['a|', 'aaa', 'a|aa'],
])('finds the place of %s in %s', (before, after, place) => {
  expect(move(before, after)).toBe(place)
})
