/*
 * Checks the masking of secrets and the readers that turn unknown values into texts, numbers and
 * dates. The text cases depend on the masking too, since the text readers apply it before they
 * cut.
 */
import { describe, expect, test } from 'vitest'
import { redactDisplaySecrets } from './secrets'
import {
  boundedInteger,
  integerField,
  safeChunkText,
  safeDateOnly,
  safeJoinableChunkText,
  safeText,
  safeTimestamp,
} from './values'

/**
 * Three parts of 24 characters each, joined by dots; "eyJust.a.word" below has the same outline
 * but stays unmasked.
 */
const token = `eyJ${'hbGciOi'.repeat(3)}.${'eyJzdWIi'.repeat(3)}.${'sig-_9'.repeat(4)}`

describe('masking secrets', () => {
  test.each([
    ['authorization: bearer abc.DEF-1', 'authorization: Bearer [REDACTED]'],
    ['curl -H "X: Bearer   a+b/c==" url', 'curl -H "X: Bearer [REDACTED]" url'],
    ['API-Key : k1; then go', 'API-Key=[REDACTED]; then go'],
    ['refresh_token=r1,next', 'refresh_token=[REDACTED],next'],
    [
      'apikey=1 accessToken=2 clientsecret=3 password: 4',
      'apikey=[REDACTED] accessToken=[REDACTED] clientsecret=[REDACTED] password=[REDACTED]',
    ],
    [`got ${token}, ok`, 'got [REDACTED], ok'],
    [`got ${token}...`, 'got [REDACTED]...'],
    ['Forgot your password? eyJust.a.word', 'Forgot your password? eyJust.a.word'],
  ])('%s', (text, masked) => {
    expect(redactDisplaySecrets(text)).toBe(masked)
    // Masking a masked text again must change nothing.
    expect(redactDisplaySecrets(masked)).toBe(masked)
  })

  test('a long run of dots costs no more than its length', () => {
    // Begins like a token but never becomes one, so a pattern that backtracks over the dots would
    // show in the running time.
    const text = `eyJ${'a'.repeat(10)}.${'.'.repeat(200_000)}`
    expect(redactDisplaySecrets(text)).toBe(text)
  })
})

test('texts are cleaned, trimmed, masked and only then cut', () => {
  expect(safeText(' \u0007a\u0000b\tc\n ')).toBe('ab\tc')
  // Cutting first would leave "password=123"; masked first, the 12 characters end inside the mask.
  expect(safeText('password=123456789', 12)).toBe('password=[RE')
  // A blank remains once the control characters are gone, and trimming empties it.
  expect(safeText('\u0001 \u007f')).toBeUndefined()
  expect(safeText(12)).toBeUndefined()
  expect(safeText('caf\u00e9 \u0085\u{1f600}')).toBe('caf\u00e9 \u0085\u{1f600}')
})

test('a blank piece of text survives only where pieces are joined', () => {
  expect(safeJoinableChunkText(' ')).toBe(' ')
  expect(safeChunkText(' ')).toBeUndefined()
  expect(safeChunkText(' a ')).toBe(' a ')
})

test('numbers may come as texts', () => {
  // The last seven all give undefined; a blank text must not pass as 0, which Number would make of
  // it.
  expect(['12', ' 12 ', '1.5', '', ' ', 'x', null, true, Infinity].map(integerField)).toEqual([
    12,
    12,
    ...Array.from({ length: 7 }, () => undefined),
  ])
  // Both bounds belong to the range.
  expect([0, 1, 12, 13].map((month) => boundedInteger(month, 1, 12))).toEqual([
    undefined,
    1,
    12,
    undefined,
  ])
})

test('dates and times', () => {
  // The cut to ten characters leaves just the date.
  expect(safeDateOnly('2026-03-05T10:00:00Z')).toBe('2026-03-05')
  expect(safeDateOnly('5 March 2026')).toBeUndefined()
  expect(safeTimestamp('2026-03-05T10:00:00.123456+00:00')).toBe('2026-03-05T10:00:00.123456+00:00')
  // The first and last lack the leading date; the middle one has it but does not parse.
  expect(['yesterday', '2026-13-40T99:00', '1772704800'].map(safeTimestamp)).toEqual([
    null,
    null,
    null,
  ])
})
