/*
 * Checks how pieces of an answer are joined, and that a text arriving in deltas looks the same at
 * each step as the whole text so far cleaned at once.
 */
import { expect, test } from 'vitest'
import { appendDelta, cleanText, joinAnswers, NO_TEXT, paintedText } from './streamedText'
import { holdBackToolProtocolPrefix, sanitizeAssistantText } from './toolMarkup'

// A line break is added after a sentence end or a lowercase letter, if the next piece begins with
// a capital; a digit counts just after a sentence end.
test.each([
  [['One.', 'Two'], 'One.\nTwo'],
  [['one', 'Two'], 'one\nTwo'],
  [['(see 1)', '2'], '(see 1)\n2'],
  [['One. ', 'Two'], 'One. Two'],
  [['One.', ' Two'], 'One. Two'],
  [['1', '2'], '12'],
  [['ONE', 'TWO'], 'ONETWO'],
  [['', 'one', ''], 'one'],
])('the pieces %o of an answer join to "%s"', (pieces, text) => {
  expect(pieces.reduce(joinAnswers)).toBe(text)
})

/**
 * 28 characters, so 19 repeats make 532 and pass the 512 that `appendDelta` leaves unsettled.
 */
const FILLER = 'Some words, and then more.\r\n'
test.each([
  ['plain text', `  ${FILLER.repeat(30)}`],
  ['markup after a long answer', `${FILLER.repeat(25)}<｜DSML ｜ tool_calls> ${FILLER.repeat(30)}`],
  ['a word that only begins like markup', `${FILLER.repeat(19)}DSML|invoked ${FILLER.repeat(30)}`],
  ['a tag at the start', `<tool_call name="x">${FILLER.repeat(30)}`],
  ['blanks first', `${' \r\n'.repeat(300)}words`],
])('%s shows the same in whatever pieces it comes', (_name, whole) => {
  // Small sizes split markers and line ends between deltas; 1000 passes the limit in one.
  for (const size of [1, 7, 64, 300, 1000]) {
    let text = NO_TEXT
    const shown: string[] = []
    const expected: string[] = []
    for (let at = 0; at < whole.length; at += size) {
      text = appendDelta(text, whole.slice(at, at + size))
      const clean = sanitizeAssistantText(whole.slice(0, at + size))
      const { settled, end } = paintedText(text)
      shown.push(cleanText(text), settled + end)
      expected.push(clean, holdBackToolProtocolPrefix(clean))
    }
    expect(shown).toEqual(expected)
  }
})
