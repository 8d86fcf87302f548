/** The midnight at which a day begins, by the clocks of this computer. */
export function localDay(instant: Date | number): Date {
  const day = new Date(instant)
  day.setHours(0, 0, 0, 0)
  return day
}

/** Counts days of the calendar: where the clocks change, one of them has 23 or 25 hours. */
export function addDays(date: Date, days: number): Date {
  const day = localDay(date)
  day.setDate(day.getDate() + days)
  return localDay(day)
}

const twoDigits = (part: number) => String(part).padStart(2, '0')

/** "2026-05-04" */
export const dateKey = (date: Date): string =>
  [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('-')

/** Whole days from one midnight to another. */
export const daysBetween = (from: Date, to: Date): number =>
  Math.round((to.getTime() - from.getTime()) / (24 * 60 * 60 * 1000))

export const isSameDay = (one: Date, other: Date): boolean => dateKey(one) === dateKey(other)

/** Weeks begin on Sunday. */
export const weekStart = (date: Date): Date => addDays(date, -date.getDay())

export const monthStart = (today: Date, offset = 0): Date =>
  new Date(today.getFullYear(), today.getMonth() + offset, 1)

export interface DayRange {
  start: Date
  days: number
}

export const endOf = ({ start, days }: DayRange): Date => addDays(start, days)

export const daysOf = ({ start, days }: DayRange): Date[] =>
  Array.from({ length: days }, (_, index) => addDays(start, index))

export const isInRange = (date: Date, range: DayRange): boolean =>
  date >= range.start && date < endOf(range)

/** The whole weeks that a month touches. */
export function monthGrid(month: Date): DayRange {
  const before = month.getDay()
  const days = new Date(month.getFullYear(), month.getMonth() + 1, 0).getDate()
  return { start: weekStart(month), days: Math.ceil((before + days) / 7) * 7 }
}
