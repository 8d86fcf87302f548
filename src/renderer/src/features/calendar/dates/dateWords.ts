/*
 * Turns dates, hours, ranges and time zones into the words that the calendar shows. The formatters
 * are set up once for the module and shared by the small functions below. A range is named by its
 * first and last day, so 7 days from May 3 end on May 9, not on May 10.
 */
import { localFormat } from '@renderer/kit/lib/localFormat'
import { addDays, type DayRange } from './localDates'

const clockTime = localFormat({ hour: 'numeric', minute: '2-digit' })
const hour = localFormat({ hour: 'numeric' })
const day = localFormat({ weekday: 'long', month: 'long', day: 'numeric' })
const fullDay = localFormat({ weekday: 'long', month: 'long', day: 'numeric', year: 'numeric' })
const shortDay = localFormat({ month: 'short', day: 'numeric' })
const shortDayOfYear = localFormat({ month: 'short', day: 'numeric', year: 'numeric' })
const month = localFormat({ month: 'long', year: 'numeric' })
const shortWeekday = localFormat({ weekday: 'short' })
const narrowWeekday = localFormat({ weekday: 'narrow' })

/** "9:30 AM", as it is written where the person lives; so is all that follows. */
export const clockTimeOf = (instant: Date | number): string => clockTime.format(instant)
/** "9 AM" */
export const hourLabel = (of: number): string => hour.format(new Date(2026, 0, 1, of))
/** "Monday, May 4" */
export const dayName = (date: Date): string => day.format(date)
/** "Monday, May 4, 2026" */
export const fullDayName = (date: Date | number): string => fullDay.format(date)
/** "May 4" */
export const shortDayName = (date: Date): string => shortDay.format(date)
/** "May 2026" */
export const monthName = (date: Date): string => month.format(date)
/** "Mon" */
export const weekdayName = (date: Date): string => shortWeekday.format(date)
/** "M" */
export const weekdayLetter = (date: Date): string => narrowWeekday.format(date)

/** "Monday, May 4" or "May 3 – May 9, 2026" */
export const rangeLabel = ({ start, days }: DayRange): string =>
  days === 1
    ? dayName(start)
    : `${shortDay.format(start)} – ${shortDayOfYear.format(addDays(start, days - 1))}`

/**
 * Names by zone id. An id that stood in for a missing name is kept too, so a failed search isn't
 * repeated.
 */
const zoneNames = new Map<string, string>()

/** "Central European Time"; the id of a zone that has no such name. */
export function zoneName(timeZone: string): string {
  const name = zoneNames.get(timeZone) ?? findZoneName(timeZone)
  zoneNames.set(timeZone, name)
  return name
}

function findZoneName(timeZone: string): string {
  try {
    // Throws a RangeError for a zone that the platform doesn't know, hence the catch. The generic
    // style names the zone without saying whether summer time is on, so a kept name stays right
    // when the clocks change.
    const parts = new Intl.DateTimeFormat(undefined, {
      timeZone,
      timeZoneName: 'longGeneric',
    }).formatToParts()
    return parts.find(({ type }) => type === 'timeZoneName')?.value ?? timeZone
  } catch {
    return timeZone
  }
}
