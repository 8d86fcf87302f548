/*
 * Checks each refusal for a pair of dates against a fixed today, 2027-01-05, and both sides of the
 * limit: from 2026-01-05 it is exactly 366 days, from 2026-01-04 it is 367.
 */
import { expect, it } from 'vitest'
import { customRangeError } from './timeRanges'

it.each([
  ['', '2027-01-04', 'Choose both a start date and an end date.'],
  ['2027-01-04', '2027-01-03', 'The end date must be on or after the start date.'],
  ['2027-01-04', '2027-01-06', 'Choose dates no later than today in the Deployment timezone.'],
  ['2026-01-04', '2027-01-05', 'Choose a range of 366 days or fewer.'],
  ['2026-01-05', '2027-01-05', ''],
  ['2027-01-05', '2027-01-05', ''],
])('says what is wrong with the days from %s to %s', (first, last, error) => {
  expect(customRangeError({ first, last }, '2027-01-05')).toBe(error)
})
