import { expect, it } from 'vitest'
import { relativeTime } from './relativeTime'

it.each([
  [-1, ''],
  [59, 'just now'],
  [60, '1m ago'],
  [3599, '59m ago'],
  [86_399, '23h ago'],
  [86_400, '1d ago'],
])('says how long ago %i seconds are', (seconds, text) => {
  const now = Date.parse('2026-09-07T10:00:00Z')
  expect(relativeTime(new Date(now - seconds * 1000).toISOString(), now)).toBe(text)
})
