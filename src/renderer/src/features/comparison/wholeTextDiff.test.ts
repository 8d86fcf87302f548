/*
 * Tests the complete line list of two texts, written as old number, new number, kind and text.
 */
import { expect, it } from 'vitest'
import { compareLines } from './WholeTextDiff'

const shown = (before: string, after: string) =>
  compareLines(before, after).map(
    ({ kind, text, old_line, new_line }) =>
      `${old_line ?? ''}|${new_line ?? ''}|${kind}|${JSON.stringify(text)}`,
  )

it('shows every line of both texts, also one that only lost its end', () => {
  expect(shown('a\nb\n\nc\n', 'a\nB\n\nc')).toEqual([
    '1|1|context|"a\\n"',
    '2||removed|"b\\n"',
    '|2|added|"B\\n"',
    '3|3|context|"\\n"',
    '4||removed|"c\\n"',
    '|4|added|"c"',
  ])
})

it('leaves nothing out of texts that have little in common', () => {
  // Far more changes than compareLines lets the search go through, so it falls back to all 6000
  // old lines followed by all 6000 new ones.
  const numbered = (word: string) =>
    Array.from({ length: 6000 }, (_, line) => `${word} ${line}\n`).join('')
  expect(compareLines(numbered('old'), numbered('new'))).toHaveLength(12_000)
})
