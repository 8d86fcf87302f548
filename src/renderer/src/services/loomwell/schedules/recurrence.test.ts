/*
 * Checks both directions between a form and a stored recurrence, and then the conversions between
 * instants and local times. The tables hold the edge cases: fractions, values out of range,
 * unknown zones and changes of the clocks. Two functions turn local time into an instant, and they
 * differ near a change of the clocks.
 */
import { expect, it } from 'vitest'
import {
  buildRecurrencePayload,
  defaultRecurrenceBuilderState,
  recurrenceToBuilderState,
  type RecurrenceBuilderState,
} from './recurrence'
import {
  formatDateTimeLocalInTimeZone,
  instantOfLocalTime,
  localInputValueToUtcIso,
} from './zoneTimes'

// Intervals are cut to whole numbers, so 2.9 becomes 2 while 0.5 becomes 0 and yields null. Hours
// and minutes are moved into range instead of refused. Weekdays come out sorted and single, and 8
// is dropped.
it.each<[Partial<RecurrenceBuilderState>, object | null]>([
  [
    { kind: 'interval', intervalValue: 2.9 },
    { type: 'interval', unit: 'minutes', value: 2 },
  ],
  [{ kind: 'interval', intervalValue: 0.5 }, null],
  [{ kind: 'interval', intervalValue: NaN }, null],
  [{ kind: 'interval', intervalValue: Infinity }, null],
  [
    { kind: 'daily', hour: 25, minute: -5 },
    { type: 'daily', hour: 23, minute: 0 },
  ],
  [
    { kind: 'weekly', weekdays: [3, 1, 3, 8] },
    { type: 'weekly', weekdays: [1, 3], hour: 9, minute: 0 },
  ],
  [{ kind: 'weekly', weekdays: [] }, null],
])('makes a recurrence of %j', (typed, recurrence) => {
  expect(buildRecurrencePayload({ ...defaultRecurrenceBuilderState(), ...typed })).toEqual(
    recurrence,
  )
})

// An empty list of weekdays is not carried over: the form shows the default, Monday. Unknown types
// and null give the defaults throughout.
it.each<[unknown, Partial<RecurrenceBuilderState>]>([
  [
    { type: 'interval', unit: 'hours', value: 2 },
    { kind: 'interval', intervalUnit: 'hours', intervalValue: 2 },
  ],
  [
    { type: 'weekly', weekdays: [], hour: 7, minute: 5 },
    { kind: 'weekly', hour: 7, minute: 5 },
  ],
  [{ type: 'lunar' }, {}],
  [null, {}],
])('begins a form with %j', (recurrence, shown) => {
  expect(recurrenceToBuilderState(recurrence)).toEqual({
    ...defaultRecurrenceBuilderState(),
    ...shown,
  })
})

// An unknown or empty zone is shown by UTC, and midnight is written 00:00 on the new day.
it.each([
  ['2026-07-07T13:00:00Z', 'America/New_York', '2026-07-07T09:00'],
  ['2026-07-06T22:00:00Z', 'Europe/Berlin', '2026-07-07T00:00'],
  ['2026-07-07T13:00:00Z', 'Moon/Tycho', '2026-07-07T13:00'],
  ['2026-07-07T13:00:00Z', '', '2026-07-07T13:00'],
  ['soon', 'UTC', ''],
])('shows %s by the clocks of "%s" as "%s"', (instant, zone, local) => {
  expect(formatDateTimeLocalInTimeZone(instant, zone)).toBe(local)
})

// The expected instants fit the offset in force when the typed digits are read as UTC. At
// 2026-11-01T02:30Z New York is still four hours behind, hence 06:30.
it.each([
  ['2026-07-07T09:00', 'Europe/Berlin', '2026-07-07T07:00'],
  ['2026-07-07T09:00', 'Asia/Kolkata', '2026-07-07T03:30'],
  ['2026-07-07', 'Moon/Tycho', '2026-07-07T00:00'],
  // Around a change of the clocks
  ['2026-03-08T02:30', 'America/New_York', '2026-03-08T07:30'],
  ['2026-03-08T07:00', 'America/New_York', '2026-03-08T11:00'],
  ['2026-11-01T02:30', 'America/New_York', '2026-11-01T06:30'],
  ['2026-03-29T01:30', 'Europe/Berlin', '2026-03-28T23:30'],
])('finds the instant of %s in %s', (local, zone, instant) => {
  expect(localInputValueToUtcIso(local, zone)).toBe(`${instant}:00.000Z`)
})

// Here the offset is the one in force at the local time itself: 02:30 on 1 November is five hours
// behind, hence 07:30. A skipped time takes the offset from before the change.
it.each([
  ['2026-11-01T02:30', 'America/New_York', '2026-11-01T07:30'],
  ['2026-03-29T01:30', 'Europe/Berlin', '2026-03-29T00:30'],
  ['2026-07-07T09:00', 'Europe/Berlin', '2026-07-07T07:00'],
  // There is no such time: the clocks are put forward.
  ['2026-03-08T02:30', 'America/New_York', '2026-03-08T07:30'],
  ['2026-03-29T02:30', 'Europe/Berlin', '2026-03-29T01:30'],
])('keeps %s in %s as typed when the clocks change', (local, zone, instant) => {
  expect(instantOfLocalTime(local, zone)).toBe(`${instant}:00.000Z`)
})
