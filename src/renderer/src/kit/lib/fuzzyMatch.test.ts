import { expect, it } from 'vitest'
import { fuzzyMatch, fuzzyMatchPath, type FuzzyMatch } from './fuzzyMatch'

/** The text with its matched stretches in brackets. */
const marked = (text: string, { ranges }: FuzzyMatch) =>
  ranges.reduceRight(
    (rest, { start, end }) =>
      `${rest.slice(0, start)}[${rest.slice(start, end)}]${rest.slice(end)}`,
    text,
  )

it.each([
  ['nc', '[N]ew [c]hat', 148.2],
  ['chat', '[Chat]', 197.6],
  [' chat ', 'New [chat]', 182.2],
  ['acc', 'Settings · [Acc]ount', 157.2],
  // The first place that is left, even where a later one would make a run.
  ['31', '[3]03[1]', 130.6],
  ['ab', '[a]-[b]', 152.7],
  ['ab', '[a]c[b]', 132.7],
  // A letter that grows in lower case moves nothing.
  ['zmir', 'İ[zmir]', 162.5],
  ['  ', 'Anything', 0],
])('finds "%s" in %s', (query, expected, score) => {
  const text = expected.replace(/[[\]]/g, '')
  const match = fuzzyMatch(query, text)
  expect(match && marked(text, match)).toBe(expected)
  expect(match?.score).toBeCloseTo(score)
})

it.each([
  ['31', 'Reports/[3]03[1].pdf', 180.2],
  ['wsn', '[w]ork[s]pace/[n]otes.md', 137.2],
])('prefers the name in a path: "%s" in %s', (query, expected, score) => {
  const path = expected.replace(/[[\]]/g, '')
  const match = fuzzyMatchPath(query, path)
  expect(match && marked(path, match)).toBe(expected)
  expect(match?.score).toBeCloseTo(score)
})

it('finds nothing where a character is missing or comes too early', () => {
  expect(fuzzyMatch('plan', '')).toBeNull()
  expect(fuzzyMatch('ba', 'ab')).toBeNull()
  expect(fuzzyMatch('aa', 'a')).toBeNull()
})
