import type { Days } from '@renderer/services/loomwell/admin/usageReports'

const DAY = 86_400_000
const CALENDAR_DAY = /^\d{4}-\d{2}-\d{2}$/

const formatter = new Intl.NumberFormat()
export const formatCount = (count: number) => formatter.format(count)

const DAY_OF_MONTH = { month: 'short', day: 'numeric' } as const
const DATE = { ...DAY_OF_MONTH, year: 'numeric' } as const
const dayFormat = new Intl.DateTimeFormat(undefined, { ...DAY_OF_MONTH, timeZone: 'UTC' })
const dateFormat = new Intl.DateTimeFormat(undefined, { ...DATE, timeZone: 'UTC' })

/** "Jan 4", as it is written where the person lives. A calendar day is the same day everywhere. */
export const dayLabel = (day: string) => dayFormat.format(new Date(day))

/** "Jan 4, 2027" */
const dateLabel = (day: string) => dateFormat.format(new Date(day))

/** The day of a moment in the deployment's time zone. */
export function momentLabel(moment: string, timeZone: string): string {
  if (CALENDAR_DAY.test(moment)) return dateLabel(moment)
  try {
    return new Intl.DateTimeFormat(undefined, { ...DATE, timeZone }).format(new Date(moment))
  } catch {
    // The deployment may know a zone that this computer does not.
    return dateLabel(moment)
  }
}

const monthFormat = new Intl.DateTimeFormat(undefined, {
  month: 'short',
  year: 'numeric',
  timeZone: 'UTC',
})
export const monthLabel = (day: string) => monthFormat.format(new Date(day))

export const lastDayOf = ({ end }: Days) =>
  new Date(Date.parse(end) - DAY).toISOString().slice(0, 10)

export const countDays = ({ start, end }: Days) => (Date.parse(end) - Date.parse(start)) / DAY

/** "Jan 4, 2027 – Jan 10, 2027", or the one day. */
export function rangeLabel(days: Days): string {
  const last = lastDayOf(days)
  const first = dateLabel(days.start)
  return last === days.start ? first : `${first} – ${dateLabel(last)}`
}
