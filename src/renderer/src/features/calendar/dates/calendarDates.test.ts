/*
 * Checks the arithmetic of days, the ranges that views load and turn to, and how events fall on
 * days. Dates are written as local time, so most cases hold in whatever zone the tests run; two
 * set a zone of their own, because their outcome hangs on it, and the hook after each test takes
 * it back.
 */
import type { CalendarEvent } from '@renderer/services/loomwell/calendar/calendarRecords'
import { afterEach, expect, it, vi } from 'vitest'
import { calendarRange, type CalendarView, syncedWindows, turnedDate } from './calendarRange'
import { clockTimeOf } from './dateWords'
import { eventsOn, eventTime, isOver } from './eventDays'
import { addDays, dateKey, daysBetween, monthGrid } from './localDates'

afterEach(() => vi.unstubAllEnvs())

/**
 * With a time but no offset the text is read as local midnight; a bare date would be read as UTC
 * and could land on the day before.
 */
const date = (text: string) => new Date(`${text}T00:00`)
const at = (text: string) => new Date(text).getTime()

function eventOf(from: string, to: string, more: Partial<CalendarEvent> = {}): CalendarEvent {
  const [start, end] = [at(from), at(to)]
  return {
    id: from,
    sourceId: 's',
    title: '',
    isAllDay: false,
    joinUrl: null,
    attendees: [],
    start,
    end,
    ...more,
  }
}

// In Berlin 29 March has 23 hours and 25 October has 25. The spans are 71 and 73 hours, which must
// both round to 3 days.
it('counts days across a change of the clocks', () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  expect(addDays(date('2026-03-29'), 1)).toEqual(date('2026-03-30'))
  expect(daysBetween(date('2026-03-28'), date('2026-03-31'))).toBe(3)
  expect(daysBetween(date('2026-10-24'), date('2026-10-27'))).toBe(3)
})

// February 2026 begins on a Sunday and fills four weeks exactly. May begins on a Friday: 5 days
// before it and 31 of its own make 36, so six weeks.
it.each([
  ['2026-02-01', '2026-02-01', 28],
  ['2026-05-01', '2026-04-26', 42],
  ['2027-01-01', '2026-12-27', 42],
])('draws %s from %s for %i days', (month, start, days) => {
  expect(monthGrid(date(month))).toEqual({ start: date(start), days })
})

const syncedOn = (today: string) => ({ today: date(today), pastDays: 1 })

// For May, reading starts on the 5th, yesterday, and stops after 31 days although the grid runs to
// 6 June. For March, seen from 31 January, the known days end before 3 March, which leaves two.
it.each<[CalendarView, string, string, string, number]>([
  ['day', '2026-05-06', '2026-05-08', '2026-05-08', 1],
  ['week', '2026-05-06', '2026-05-13', '2026-05-10', 7],
  // What lies before the first day that the deployment knows is not read, nor what it doesn't know yet.
  ['month', '2026-05-06', '2026-05-06', '2026-05-05', 31],
  ['month', '2026-01-31', '2026-03-01', '2026-03-01', 2],
])('reads for the %s on %s, around %s, from %s for %i days', (view, today, shown, start, days) => {
  const { loaded } = calendarRange(view, date(shown), syncedOn(today))
  expect(loaded).toEqual({ start: date(start), days })
})

// Turning on is allowed if the next page begins within 30 days of today: from 31 January that
// reaches 2 March, so 1 March is open and 1 April is not. Turning back needs a page that begins
// after the first known day.
it.each<[CalendarView, string, string, string | null, string | null]>([
  // On a Sunday yesterday lies in the week before.
  ['week', '2026-05-03', '2026-05-03', '2026-04-26', '2026-05-10'],
  ['week', '2026-05-06', '2026-05-06', null, '2026-05-10'],
  ['month', '2026-01-31', '2026-02-01', '2026-01-01', '2026-03-01'],
  ['month', '2026-01-31', '2026-03-01', '2026-02-01', null],
  ['month', '2026-05-01', '2026-05-01', '2026-04-01', null],
])('turns the %s on %s from %s to %s and %s', (view, today, shown, back, on) => {
  const turned = ([-1, 1] as const).map((step) =>
    turnedDate(view, date(shown), step, syncedOn(today)),
  )
  expect(turned.map((each) => each && dateKey(each))).toEqual([back, on])
})

// 7 past days and 31 from today on make 38, split into 31 and 7.
it('reads all that the deployment knows in windows that it allows', () => {
  expect(syncedWindows({ today: date('2026-05-08'), pastDays: 7 })).toEqual([
    { start: date('2026-05-01'), days: 31 },
    { start: date('2026-06-01'), days: 7 },
  ])
})

it.each([
  ['ends at midnight', eventOf('2026-05-04T22:00', '2026-05-05T00:00'), ['2026-05-04']],
  ['has no length', eventOf('2026-05-05T00:00', '2026-05-05T00:00'), ['2026-05-05']],
  [
    'goes on over night',
    eventOf('2026-05-04T22:00', '2026-05-05T02:00'),
    ['2026-05-04', '2026-05-05'],
  ],
  [
    'lasts all day, by the clocks of another zone',
    eventOf('2026-05-04T06:00', '2026-05-05T06:00', {
      isAllDay: true,
      startDate: '2026-05-04',
      endDate: '2026-05-05',
    }),
    ['2026-05-04'],
  ],
])('finds the days of an event that %s', (_, event, days) => {
  // Tries each day from 3 to 9 May, so a day too many fails as well as one too few.
  const week = Array.from({ length: 7 }, (_day, index) => addDays(date('2026-05-03'), index))
  expect(week.filter((day) => eventsOn([event], day).length > 0).map(dateKey)).toEqual(days)
})

it('puts what lasts all day first, also where its calendar is in a zone that is behind', () => {
  const days = { isAllDay: true, startDate: '2026-05-04', endDate: '2026-05-05' }
  const holiday = eventOf('2026-05-04T14:00', '2026-05-05T14:00', days)
  const meeting = eventOf('2026-05-04T08:00', '2026-05-04T10:00')
  expect(eventsOn([meeting, holiday], date('2026-05-04'))).toEqual([holiday, meeting])
})

// The expected times come from clockTimeOf, so the test doesn't depend on how the machine writes
// them.
it('says when an event is on each of its days', () => {
  const long = eventOf('2026-05-04T22:00', '2026-05-06T02:00')
  const days = ['2026-05-04', '2026-05-05', '2026-05-06'].map((day) => eventTime(long, date(day)))
  const [start, end] = [long.start, long.end].map(clockTimeOf)
  expect(days).toEqual([`${start} · continues tomorrow`, 'Continues all day', `Until ${end}`])
  expect(eventTime(long)).toBe(`${start} – ${end}`)
})

// By its instants this event ends at 17:00 on 4 May in Los Angeles. At 23:59 it must still be on,
// since the end date counts and not the instant.
it('takes an event that lasts all day for over when that day is, in whatever zone its calendar is', () => {
  vi.stubEnv('TZ', 'America/Los_Angeles')
  const days = { isAllDay: true, startDate: '2026-05-04', endDate: '2026-05-05' }
  const event = eventOf('2026-05-04T00:00Z', '2026-05-05T00:00Z', days)
  expect(isOver(event, at('2026-05-04T23:59'))).toBe(false)
  expect(isOver(event, at('2026-05-05T00:00'))).toBe(true)
})
