/*
 * Checks the three-way merge of records, lists and texts: what one side changed survives, and a
 * real contradiction keeps the person's version and is reported. The cases derive both sides from
 * one base, so whatever they don't override counts as unchanged.
 */
import { expect, it } from 'vitest'
import { mergeChanges } from './mergeChanges'

const base = {
  name: 'Report',
  text: 'One.\nTwo.\nThree.',
  days: [1, 3],
  timing: { kind: 'daily', hour: 8 },
  steps: [
    { id: 'a', note: 'first' },
    { id: 'b', note: 'second' },
    { id: 'c', note: 'third' },
  ],
}

it('keeps what either of two people has changed', () => {
  const mine = {
    ...base,
    text: 'One!\nTwo.\nThree.',
    days: [1, 3, 4],
    steps: [{ id: 'a', note: 'first' }, { id: 'n', note: 'new' }, base.steps[1]],
  }
  const theirs = {
    ...base,
    name: 'Weekly report',
    text: 'One.\nTwo.\nThree!',
    days: [3],
    steps: [{ id: 'z', note: 'theirs' }, { id: 'a', note: 'changed' }, base.steps[2]],
  }
  // Lists are joined by entry: theirs dropped day 1 and mine added 4, which gives [3, 4]. Step `b`
  // goes because they removed it and mine left it as it was, `c` the other way round. The new `n`
  // follows `a`, its nearest neighbour before it.
  expect(mergeChanges<object>(base, mine, theirs)).toEqual({
    ...base,
    name: 'Weekly report',
    text: 'One!\nTwo.\nThree!',
    days: [3, 4],
    steps: [
      { id: 'z', note: 'theirs' },
      { id: 'a', note: 'changed' },
      { id: 'n', note: 'new' },
    ],
  })
})

it('keeps a step that one removed and the other changed', () => {
  const [a, b, c] = base.steps
  const mine = { ...base, steps: [a, { id: 'b', note: 'mine' }] }
  const theirs = { ...base, steps: [a, { id: 'c', note: 'theirs' }] }
  const { steps } = mergeChanges<{ steps: unknown }>(base, mine, theirs)
  // Their list lacks `b`, so it is put back behind `a`, ahead of the `c` that mine had removed.
  expect(steps).toEqual([a, { ...b, note: 'mine' }, { ...c, note: 'theirs' }])
})

it('leaves the person their own words, and says where others had some, too', () => {
  const mine = { ...base, text: 'Mine.\nTwo.\nThree.', timing: { kind: 'daily', hour: 9 } }
  const theirs = { ...base, text: 'Theirs.\nTwo.\nThree.', timing: { kind: 'weekly', hour: 8 } }
  const conflicts: string[] = []
  const merged = mergeChanges<object>(base, mine, theirs, {
    // Merged member by member, the timing would become weekly at hour 9, which neither of them
    // chose.
    isWhole: ([name]) => name === 'timing',
    onConflict: (place) => conflicts.push(place.join('.')),
  })
  expect(merged).toEqual(mine)
  // Only the place of the text is named, not the line, although its other lines agree.
  expect(conflicts).toEqual(['text', 'timing'])
})

// In the last row the changed blocks differ in length, so they can't be compared line by line.
// Mine ends with the former "One.", so "Zero." counts as added above it and is put before their
// "One, please.".
it.each([
  ['a line', 'One.', 'One!', 'One.\n\nTwo.', 'One!\n\nTwo.'],
  ['a paragraph of their own', 'One.', 'One.\n\nMine.', 'One.\n\nTwo.', 'One.\n\nMine.\n\nTwo.'],
  [
    'what is theirs already',
    'One.',
    'One.\n\nMine.',
    'One.\n\nMine.\n\nTwo.',
    'One.\n\nMine.\n\nTwo.',
  ],
  ['what stands below', 'One.', 'Zero.\nOne.', 'One, please.', 'Zero.\nOne, please.'],
])('keeps a paragraph beside which the other has changed %s', (_, was, mine, theirs, joined) => {
  // The joined text alone would not show a needless conflict report, so any report fails the case.
  const onConflict = () => expect.fail('They do not contradict each other.')
  expect(mergeChanges<string>(was, mine, theirs, { onConflict })).toBe(joined)
})
