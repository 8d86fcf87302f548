import { addDays, type DayRange } from './localDates'

const formatOf = (options: Intl.DateTimeFormatOptions) =>
  new Intl.DateTimeFormat(undefined, options)

const clockTime = formatOf({ hour: 'numeric', minute: '2-digit' })
const hour = formatOf({ hour: 'numeric' })
const day = formatOf({ weekday: 'long', month: 'long', day: 'numeric' })
const fullDay = formatOf({ weekday: 'long', month: 'long', day: 'numeric', year: 'numeric' })
const shortDay = formatOf({ month: 'short', day: 'numeric' })
const shortDayOfYear = formatOf({ month: 'short', day: 'numeric', year: 'numeric' })
const month = formatOf({ month: 'long', year: 'numeric' })
const shortWeekday = formatOf({ weekday: 'short' })
const narrowWeekday = formatOf({ weekday: 'narrow' })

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

/** That of this computer. */
export const SYSTEM_ZONE = Intl.DateTimeFormat().resolvedOptions().timeZone

const zoneNames = new Map<string, string>()

/** "Central European Time"; the id of a zone that has no such name. */
export function zoneName(timeZone: string): string {
  const name = zoneNames.get(timeZone) ?? findZoneName(timeZone)
  zoneNames.set(timeZone, name)
  return name
}

function findZoneName(timeZone: string): string {
  try {
    const parts = new Intl.DateTimeFormat(undefined, {
      timeZone,
      timeZoneName: 'longGeneric',
    }).formatToParts()
    return parts.find(({ type }) => type === 'timeZoneName')?.value ?? timeZone
  } catch {
    return timeZone
  }
}
