/*
 * Checks the countdown in both forms: seconds written inside the announcement, and seconds kept in
 * a field beside the text.
 */
import { expect, test } from 'vitest'
import { retryCountdownMessage, retryCountdownText } from './retryCountdown'

const ANNOUNCED = 'The provider is busy. Retrying in 5 seconds... attempt 2/3.'

// Seconds are rounded up: 5 − 3.2 leaves 1.8, shown as 2, and 5 − 4.5 leaves 0.5, shown as 1.
// After a minute the count stops at 0 instead of going negative.
test.each([
  [0, ANNOUNCED],
  [3200, 'The provider is busy. Retrying in 2 seconds... attempt 2/3.'],
  [4500, 'The provider is busy. Retrying in 1 second... attempt 2/3.'],
  [60_000, 'The provider is busy. Retrying in 0 seconds... attempt 2/3.'],
])('after %i ms: %s', (elapsed, shown) => {
  const warning = { kind: 'warning', message: ANNOUNCED, createdAtMs: 1000 } as const
  expect(retryCountdownMessage(warning, 1000 + elapsed)).toBe(shown)
})

test('a wait that is told beside the text counts down after it', () => {
  const item = {
    id: 'i',
    sequence: 1,
    attempt: 1,
    round: 0,
    kind: 'retry_status',
    text: 'The provider is busy.',
    retryStatus: 'waiting',
    retryAfterSeconds: 30,
    createdAtMs: 0,
  } as const
  expect(retryCountdownText(item, 12_200)).toBe('The provider is busy. · Waiting in 18 seconds...')
  // Without a start time there is nothing to count from, so only the text is left.
  expect(retryCountdownText({ ...item, createdAtMs: undefined }, 0)).toBe('The provider is busy.')
})
