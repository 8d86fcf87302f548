/*
 * Puts schedules into words for display. A recurring schedule is worded from its recurrence, any
 * other from its single time, and the variant for a zone falls back on the general one when it has
 * no readable time to convert. Recurrences come in as unknown data, so their fields are checked
 * here before use. The distance to a time is worked out separately, from a current time that the
 * caller passes in.
 */
import { counted } from '@shared/text/counted'
import { safeInteger, wholeNumber } from '@shared/json/checks'
import { isRecord } from '@shared/json/records'
import { DAY_YEAR_AND_TIME, dayYearAndTime } from '@renderer/kit/lib/dateAndTime'
import { SCHEDULE_WEEKDAY_LABELS } from './recurrence'
import { formatDateTimeLocalInTimeZone } from './zoneTimes'

/**
 * For moments whose UTC digits already are the local ones; formatting in any other zone would
 * shift them a second time.
 */
const utcDateTime = new Intl.DateTimeFormat(undefined, { ...DAY_YEAR_AND_TIME, timeZone: 'UTC' })

/** "—" for what is no time. */
export const formatScheduleDateTime = (time: string | null | undefined): string =>
  dayYearAndTime.format(new Date(time ?? ''))

const isClockPart = safeInteger(0)
const isWeekday = wholeNumber(0, 6)

function timeOfDay({ hour, minute }: Readonly<Record<string, unknown>>): string {
  // A part that fails the check is written as 00; hour 7 and minute 5 give "07:05".
  const digits = (part: unknown) => String(isClockPart(part) ? part : 0).padStart(2, '0')
  return `${digits(hour)}:${digits(minute)}`
}

function formatWeekdays(weekdays: unknown): string {
  // Only 0 to 6 have a label, so other entries go before the lookup. Nothing left gives an empty
  // string, which the caller shows as a dash.
  const days = Array.isArray(weekdays) ? weekdays.filter(isWeekday) : []
  return days
    .toSorted((one, other) => one - other)
    .map((day) => SCHEDULE_WEEKDAY_LABELS[day])
    .join(',')
}

/** Also for a record that this program doesn't know whole. */
function describeRecurrence(recurrence: unknown): string {
  if (!isRecord(recurrence)) return 'One-time'
  const { type, unit, value, weekdays } = recurrence
  if (type === 'daily') return `Daily at ${timeOfDay(recurrence)}`
  if (type === 'weekly')
    return `Weekly ${formatWeekdays(weekdays) || '—'} at ${timeOfDay(recurrence)}`
  // Has to come before the interval wording, which would otherwise be used for unknown types as
  // well.
  if (type !== 'interval') return 'Recurring'
  const hours = value === 1 ? 'hr' : 'hrs'
  return `Every ${String(value)} ${unit === 'hours' ? hours : 'min'}`
}

/** How often a schedule comes, or when its only time is. */
export function describeScheduleCadence(
  kind: string,
  recurrence: unknown,
  time: string | null | undefined,
): string {
  if (kind === 'recurring') return describeRecurrence(recurrence)
  const text = formatScheduleDateTime(time)
  // Relies on the formatter's dash for an unreadable time; a different sign there would have to be
  // matched here.
  return text === '—' ? 'One-time' : text
}

/** The same by the clocks of the schedule's own zone, and with its name. */
export function describeScheduleInZone(
  kind: string,
  recurrence: unknown,
  time: string | null | undefined,
  timeZone: string,
): string {
  // The zone's local digits are read as if they were UTC: 07:00Z in Lisbon in July becomes
  // "2026-07-07T08:00", then 08:00Z. An unreadable time gives an empty string and so NaN.
  const shown = Date.parse(`${formatDateTimeLocalInTimeZone(time ?? '', timeZone)}Z`)
  // A recurrence is left out because its hours already go by the schedule's own clocks.
  const isTimed = kind !== 'recurring' && !Number.isNaN(shown)
  const text = isTimed ? utcDateTime.format(shown) : describeScheduleCadence(kind, recurrence, time)
  return `${text} · ${timeZone}`
}

/** Such as "in 3 hr"; empty for a time that cannot be read. */
export function relativeTimeUntil(time: string, nowMs: number): string {
  const left = Date.parse(time) - nowMs
  // Has to come first: comparisons with NaN are false, so it would fall through to the days.
  if (Number.isNaN(left)) return ''
  if (left <= 0) return 'due now'
  // Each unit is rounded from the one before, and the limit is tested after rounding. So 3576
  // seconds become 60 minutes and read "in 1 hr", never "in 60 min".
  const seconds = Math.round(left / 1000)
  if (seconds < 60) return 'in less than a minute'
  const minutes = Math.round(seconds / 60)
  if (minutes < 60) return `in ${minutes} min`
  const hours = Math.round(minutes / 60)
  if (hours < 24) return `in ${hours} hr`
  const days = Math.round(hours / 24)
  return `in ${counted(days, 'day')}`
}
