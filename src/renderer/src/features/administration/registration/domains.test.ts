/*
 * Checks how typed domain lists are read and compared, and how one person's edits join a list that
 * others have changed meanwhile.
 */
import { expect, it } from 'vitest'
import { areSameDomains, parseDomains, withDomainChanges } from './domains'

it('reads domains however they are written', () => {
  expect(parseDomains(' @@Lamps.example,b.example\n\nlamps.example ,')).toEqual([
    'lamps.example',
    'b.example',
  ])
  expect(areSameDomains(['a', 'b'], ['b', 'a'])).toBe(true)
})

// Columns: typed, before, now, saved. In the first row `theirs` is missing from `before`, so it
// stays, and `mine` follows it.
it.each([
  ['a colleague has added one', ['a', 'mine'], ['a'], ['a', 'theirs'], ['a', 'theirs', 'mine']],
  ['a colleague has removed one', ['a', 'b', 'mine'], ['a', 'b'], ['b'], ['b', 'mine']],
  ['both have done the same', ['new'], ['a'], ['new'], ['new']],
  ['somebody removes the last one', [], ['a'], ['a', 'theirs'], ['theirs']],
])('changes only what the person has changed: %s', (_, typed, before, now, saved) => {
  expect(withDomainChanges(typed, before, now)).toEqual(saved)
})
