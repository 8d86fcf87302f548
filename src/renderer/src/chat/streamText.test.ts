/*
 * Pins down how streamed pieces become visible text: where a lost break is put back, where leaked
 * tool markup is cut off, how repeated reasoning is merged and what is held back while more may
 * arrive. The tables call the pure functions directly, so a changed pattern shows up as one
 * failing row.
 */
import { describe, expect, test } from 'vitest'
import {
  appendStreamDelta,
  appendThinkingDelta,
  holdBackToolProtocolPrefix,
  joinStreamDelta,
  sanitizeAssistantText,
} from './streamText'

describe('answer text', () => {
  test.each([
    ['One.', 'Two', 'One.\nTwo'],
    ['one', 'Two', 'one\nTwo'],
    ['(see 1)', '2', '(see 1)\n2'],
    ['One. ', 'Two', 'One. Two'],
    ['One.', ' Two', 'One. Two'],
    ['1', '2', '12'],
    ['ONE', 'TWO', 'ONETWO'],
    ['', '  one', '  one'],
    ['one', '', 'one'],
  ])('"%s" and "%s" join to "%s"', (text, delta, joined) => {
    expect(appendStreamDelta(text, delta)).toBe(joined)
  })

  test('tool markup that arrives in pieces never shows, when the raw text is kept', () => {
    // Each step joins the raw deltas first and cleans afterwards. `<|DS` alone is held back as a
    // possible marker; with `ML|invoke` it is a whole one, and all that follows is cut.
    const deltas = ['Done.', '\n<|DS', 'ML|invoke name="x">', 'secret argument</|DSML|invoke>']
    const shown = deltas.map((_, end) =>
      holdBackToolProtocolPrefix(deltas.slice(0, end + 1).reduce(joinStreamDelta)),
    )
    expect(shown).toEqual(['Done.', 'Done.\n', 'Done.\n', 'Done.\n'])
  })
})

test.each([
  ['  a\r\nb\rc ', 'a\nb\nc '],
  ['Answer <｜DSML｜tool_calls> x', 'Answer '],
  ['Answer < | DSML | Parameter x', 'Answer '],
  ['Answer dsml|invoke', 'Answer'],
  ['Answer <Tool-Call id', 'Answer '],
  ['a <tool_call> b <|DSML|invoke>', 'a '],
  ['<toolcalls> stay', '<toolcalls> stay'],
  ['DSML|invoked and DSML are words', 'DSML|invoked and DSML are words'],
])('"%s" is cleaned to "%s"', (text, clean) => expect(sanitizeAssistantText(text)).toBe(clean))

// The overlap can be a single letter: "now" ends in the "w" that "we" begins with, which gives
// "nowe".
test.each([
  [['Let me check', ' check the file', 'the file now'], 'Let me check the file now'],
  [['Let me check', 'me check'], 'Let me check'],
  [['now', 'we'], 'nowe'],
  [['a', ' ', 'b'], 'a b'],
  [[' \n', 'first'], 'first'],
])('the reasoning %o joins to "%s"', (deltas, text) => {
  expect(deltas.reduce(appendThinkingDelta, '')).toBe(text)
})

// "two words" loses "ds", which could begin "dsml|"; the lone "d" of "a d" is too short to count.
test.each([
  ['See [cite:', 'See '],
  ['See [cite:ab12,c', 'See '],
  ['See [cite:ab12]', 'See [cite:ab12]'],
  ['See [cite:a-b', 'See [cite:a-b'],
  ['a <', 'a <'],
  ['a <t', 'a '],
  ['a <toolcalls', 'a '],
  ['a | D', 'a '],
  ['a | b', 'a | b'],
  ['a ｜ DSML ｜ inv', 'a '],
  ['two words', 'two wor'],
  ['a d', 'a d'],
  [`<t${' '.repeat(64)}`, `<t${' '.repeat(64)}`],
])('while it grows, "%s" is painted as "%s"', (text, painted) => {
  expect(holdBackToolProtocolPrefix(text)).toBe(painted)
})

// Nothing is timed here: a scan of quadratic cost would show by running into the test runner's
// timeout.
test('a text of blanks or of half markers takes no longer than its length', () => {
  const long = 100_000
  for (const piece of [' ', '< ', 'dsml |', 'a\n'])
    expect(sanitizeAssistantText(`a${piece.repeat(long)}`)).toHaveLength(1 + piece.length * long)
})
