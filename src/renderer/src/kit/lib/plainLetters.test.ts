/*
 * Checks which spellings a search takes for the same, and that folding a text leaves each position
 * where it was.
 */
import { expect, it } from 'vitest'
import { plainLetters, textFinder } from './plainLetters'

it.each([
  ['tomas', 'Tomás Rey'],
  ['TOMÁS', 'Tomas Rey'],
  // As a Mac writes the names of files.
  ['müller', 'Mu\u0308ller.pdf'],
  ['한글', '한글.txt'.normalize('NFD')],
  ['елка', 'Ёлка'],
  ['izmir', 'İzmir'],
  ['b12', 'Ｂ１２'],
  [' ', 'Anything'],
])('finds "%s" in %s', (query, text) => {
  expect(textFinder(query)(text)).toBe(true)
})

it('tells letters apart that only look alike', () => {
  // The mark that NFKD splits off が lies outside the stripped range, and `normalize()` joins it
  // again.
  expect(textFinder('か')('が')).toBe(false)
  expect(textFinder('की')('का')).toBe(false)
})

it('moves no letter', () => {
  // NFKD makes three dots of "…", so the lengths differ and each letter is folded alone; "…" then
  // stays as it is.
  expect(plainLetters('Größe … É')).toBe('große … e')
})
