/*
 * Fixes the wording of schedules: how often they come, when a single one is due, and how far off a
 * time is.
 */
import { expect, it } from 'vitest'
import { describeScheduleCadence, describeScheduleInZone, relativeTimeUntil } from './scheduleText'

// An unknown unit is worded as minutes. Of the weekdays [4, 0, 9], 9 is dropped and the others are
// sorted, which gives "Mon,Fri".
it.each([
  [{ type: 'interval', unit: 'minutes', value: 30 }, 'Every 30 min'],
  [{ type: 'interval', unit: 'hours', value: 1 }, 'Every 1 hr'],
  [{ type: 'interval', unit: 'hours', value: 6 }, 'Every 6 hrs'],
  [{ type: 'daily', hour: 7, minute: 5 }, 'Daily at 07:05'],
  [{ type: 'interval', unit: 'moons', value: 2 }, 'Every 2 min'],
  [{ type: 'weekly', weekdays: [4, 0, 9], hour: 8, minute: 30 }, 'Weekly Mon,Fri at 08:30'],
  [{ type: 'weekly', weekdays: [], hour: 8, minute: 30 }, 'Weekly — at 08:30'],
  [{ type: 'lunar' }, 'Recurring'],
  [null, 'One-time'],
])('says how often %j is', (recurrence, text) => {
  expect(describeScheduleCadence('recurring', recurrence, null)).toBe(text)
})

it('says that a schedule without a readable time comes once', () => {
  expect(describeScheduleCadence('one_shot', null, 'soon')).toBe('One-time')
})

// Lisbon is one hour ahead of UTC in July, so 07:00Z reads 8:00 AM. The zone's name is added even
// when the time or the zone cannot be read.
it.each([
  ['2026-07-07T07:00:00Z', 'Europe/Lisbon', 'Jul 7, 2026, 8:00 AM'],
  ['2026-07-07T07:00:00Z', 'Asia/Kolkata', 'Jul 7, 2026, 12:30 PM'],
  [null, 'Asia/Kolkata', 'One-time'],
  ['soon', 'nowhere', 'One-time'],
])('gives the time of a single schedule (%s) by the clocks in %s', (time, zone, text) => {
  expect(describeScheduleInZone('one_shot', null, time, zone)).toBe(`${text} · ${zone}`)
})

const now = Date.parse('2026-03-09T12:00:00Z')
it.each([
  [0, 'due now'],
  [59, 'in less than a minute'],
  [59.5, 'in 1 min'],
  [90, 'in 2 min'],
  [59.6 * 60, 'in 1 hr'],
  [23.6 * 3600, 'in 1 day'],
  [49 * 3600, 'in 2 days'],
])('says how far %i seconds are', (seconds, text) => {
  expect(relativeTimeUntil(new Date(now + seconds * 1000).toISOString(), now)).toBe(text)
})
