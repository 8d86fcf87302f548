/*
 * Checks which recording is matched to an event by overlap, and how an attendee's response is
 * worded.
 */
import { expect, it } from 'vitest'
import { matchingRecording, responseLabel } from './meeting'

const event = { start: Date.parse('2026-05-05T10:00'), end: Date.parse('2026-05-05T11:00') }
const now = Date.parse('2026-05-05T10:40')

// A plain string is a start and an end, a string in an array is a start that still runs, and the
// number is the index expected. In the fourth case 10:00 to 10:40 gives 40 minutes against 30.
it.each<[string, (string | [string])[], number | null]>([
  ['the one that overlaps it most', ['09:50 10:20', '10:30 11:30'], 1],
  ['the first of equal ones', ['10:00 10:30', '10:30 11:00'], 0],
  ['none that only touches it', ['11:00 11:30', '09:00 10:00'], null],
  ['one that still runs, until now', ['10:00 10:30', ['09:55']], 1],
  ['none whose times cannot be read', ['10:00 25:99'], null],
])('finds %s', (_, spans, found) => {
  const recordings = spans.map((span) => {
    const [start, end] = Array.isArray(span) ? span : span.split(' ')
    return { startedAt: `2026-05-05T${start}`, endedAt: end && `2026-05-05T${end}` }
  })
  const expected = found === null ? null : recordings[found]
  // Compares identity, so a copy would fail.
  expect(matchingRecording(event, recordings, now)).toBe(expected)
})

it.each([
  ['needsAction', 'No response'],
  ['TENTATIVELYACCEPTED', 'Maybe'],
  ['Delegated', 'Delegated'],
])('words the response %s as %s', (response, label) => {
  expect(responseLabel(response)).toBe(label)
})
