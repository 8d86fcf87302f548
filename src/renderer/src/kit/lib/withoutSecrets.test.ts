/*
 * Checks that a message loses its secrets in each spelling tried here, and is otherwise left
 * whole.
 */
import { expect, it } from 'vitest'
import { withoutSecrets } from './withoutSecrets'

// Blank secrets in the last row are dropped before the pattern is built, as an empty alternative
// would match at every position.
it.each([
  ['Key sk-1 was refused: sk-1', [' sk-1 '], 'Key [redacted] was refused: [redacted]'],
  ['No such token: tok.7+', ['bearer   tok.7+'], 'No such token: [redacted]'],
  ['key-2 key-2b', ['key-2', 'key-2b'], '[redacted] [redacted]'],
  [
    String.raw`{"input":"a\"é"} {"input":"a\"\u00e9"}`,
    ['a"é'],
    '{"input":"[redacted]"} {"input":"[redacted]"}',
  ],
  ['Nothing was typed.', ['', ' '], 'Nothing was typed.'],
])('repeats no secret: %s', (message, secrets, shown) => {
  expect(withoutSecrets(message, secrets)).toBe(shown)
})
