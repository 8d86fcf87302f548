import type { Days } from '@renderer/services/loomwell/admin/usageReports'

const DAY = 86_400_000
const CALENDAR_DAY = /^\d{4}-\d{2}-\d{2}$/

const formatter = new Intl.NumberFormat()
export const formatCount = (count: number) => formatter.format(count)

interface DateLabelOptions {
  withYear?: boolean
  /** For moments. A calendar day is the same day everywhere. */
  timezone?: string
}

/** "Jan 4" or "Jan 4, 2027", as it is written where the person lives. */
export function dateLabel(value: string, { withYear, timezone = 'UTC' }: DateLabelOptions = {}) {
  const isDay = CALENDAR_DAY.test(value)
  const format = formatFor(isDay ? 'UTC' : timezone, {
    month: 'short',
    day: 'numeric',
    year: withYear ? 'numeric' : undefined,
  })
  return format.format(new Date(isDay ? `${value}T12:00Z` : value))
}

function formatFor(timeZone: string, style: Intl.DateTimeFormatOptions) {
  try {
    return new Intl.DateTimeFormat(undefined, { ...style, timeZone })
  } catch {
    // The deployment may know a zone that this computer does not.
    return new Intl.DateTimeFormat(undefined, { ...style, timeZone: 'UTC' })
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
  const first = dateLabel(days.start, { withYear: true })
  return last === days.start ? first : `${first} – ${dateLabel(last, { withYear: true })}`
}
