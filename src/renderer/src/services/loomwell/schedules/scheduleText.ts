import { oneOf, safeInteger } from '@shared/json/checks'
import { isRecord } from '@shared/json/records'

const dateTime = new Intl.DateTimeFormat(undefined, {
  month: 'short',
  day: 'numeric',
  year: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
})

export function formatScheduleDateTime(time: string | null | undefined): string {
  const date = new Date(time ?? '')
  return Number.isNaN(date.getTime()) ? '—' : dateTime.format(date)
}

const WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']
const isClockPart = safeInteger(0)
const isIntervalUnit = oneOf(['minutes', 'hours'])

function timeOfDay({ hour, minute }: Readonly<Record<string, unknown>>): string {
  const digits = (part: unknown) => String(isClockPart(part) ? part : 0).padStart(2, '0')
  return `${digits(hour)}:${digits(minute)}`
}

function describeRecurrence(recurrence: unknown): string {
  if (!isRecord(recurrence)) return 'One-time'
  const { type, unit, value, weekdays } = recurrence
  if (type === 'daily') return `Daily at ${timeOfDay(recurrence)}`
  if (type === 'weekly') {
    const days = WEEKDAYS.filter((_, day) => Array.isArray(weekdays) && weekdays.includes(day))
    return `Weekly ${days.join(',') || '—'} at ${timeOfDay(recurrence)}`
  }
  if (type !== 'interval' || !isIntervalUnit(unit)) return 'Recurring'
  const hours = value === 1 ? 'hr' : 'hrs'
  return `Every ${value} ${unit === 'minutes' ? 'min' : hours}`
}

/** How often a schedule comes, or when its only time is. */
export function describeScheduleCadence(
  kind: string,
  recurrence: unknown,
  time: string | null | undefined,
): string {
  if (kind === 'recurring') return describeRecurrence(recurrence)
  const text = formatScheduleDateTime(time)
  return text === '—' ? 'One-time' : text
}

/** Such as "in 3 hr"; empty for a time that cannot be read. */
export function relativeTimeUntil(time: string, nowMs: number): string {
  const left = Date.parse(time) - nowMs
  if (Number.isNaN(left)) return ''
  if (left <= 0) return 'due now'
  if (left < 60_000) return 'in less than a minute'
  const minutes = Math.round(left / 60_000)
  if (minutes < 60) return `in ${minutes} min`
  const hours = Math.round(minutes / 60)
  if (hours < 24) return `in ${hours} hr`
  const days = Math.round(hours / 24)
  return `in ${days} ${days === 1 ? 'day' : 'days'}`
}
