/*
 * Checks the cleaning of leaked tool markup in a finished text and the holding back of half a
 * marker while the text grows.
 */
import { expect, test } from 'vitest'
import { holdBackToolProtocolPrefix, sanitizeAssistantText } from './toolMarkup'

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

// "two words" loses "ds", which could begin "dsml", while a lone "d" or "<" is too short to wait.
// In the last case 64 blanks fill the search window, so "<t" lies outside it.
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

// These pieces begin a marker again and again without completing one, which would make a
// backtracking search slow.
test('a text of blanks or of half markers takes no longer than its length', () => {
  const long = 100_000
  for (const piece of [' ', '< ', 'dsml |', 'a\n'])
    expect(sanitizeAssistantText(`a${piece.repeat(long)}`)).toHaveLength(1 + piece.length * long)
})
