/*
 * Words the calls that look up dates and the answers to calendar invitations. A lookup's target
 * arrives unchecked, so `calendarActivityLabel` picks a formatter by its `kind`, and the
 * formatters turn each unusable value into a general label such as "Dates" instead of failing.
 * Days are parsed, calculated and formatted in UTC throughout, so the user's time zone cannot
 * shift them.
 */
import { counted } from '@shared/text/counted'
import type { JsonRecord } from '@shared/json/records'
import type { LiveActivity } from '../liveActivity'
import type { ToolCallActivityCopy } from './toolActivityCopy'

const DATE_TOOLS: ReadonlySet<string> = new Set([
  'view_month',
  'view_range',
  'date_from',
  'date_diff',
])
/**
 * Every day has this length only because the calculation stays in UTC, which has no clock changes.
 */
const DAY_MS = 86_400_000
const NO_DATES = 'Dates'
const CURRENT_MONTH = 'Current month'

/** Made for its first date: the browser's first format of all takes a while, and the sign-in screen waits. */
function dateFormat(options: Intl.DateTimeFormatOptions): Pick<Intl.DateTimeFormat, 'format'> {
  let made: Intl.DateTimeFormat | undefined
  return {
    format(date) {
      // Kept in the closure, so each of the formats below is built at most once. With a local zone
      // west of Greenwich, midnight UTC would show as the day before.
      made ??= new Intl.DateTimeFormat('en-GB', { ...options, timeZone: 'UTC' })
      return made.format(date)
    },
  }
}
const DAY = dateFormat({ day: 'numeric', month: 'short', year: 'numeric' })
const SHORT_MONTH = dateFormat({ month: 'short', year: 'numeric' })
const MONTH_NAME = dateFormat({ month: 'long' })

/**
 * Throws on an invalid date, so callers check for one first.
 */
const isoDate = (date: Date): string => date.toISOString().slice(0, 10)

/** A real date written as `YYYY-MM-DD`; the years before 100 are mistakes. */
function parseIsoDate(value: unknown): Date | undefined {
  // Comparing as text works because the pattern has already ensured four digits for the year:
  // "0099-12-31" sorts before "0100".
  if (typeof value !== 'string' || !/^\d{4}-\d{2}-\d{2}$/.test(value) || value < '0100')
    return undefined
  const date = new Date(`${value}T00:00:00Z`)
  // Some engines roll 30 February over into March instead of rejecting it. Writing the date back
  // and comparing catches both cases.
  return Number.isNaN(date.getTime()) || isoDate(date) !== value ? undefined : date
}

function formatIsoDate(value: unknown): string | undefined {
  const date = parseIsoDate(value)
  return date && DAY.format(date)
}

/** The days are not reordered. */
function formatDateRange(start: unknown, end: unknown): string {
  const from = parseIsoDate(start)
  const to = parseIsoDate(end)
  // With one usable day, that day alone is shown.
  if (!from || !to) return formatIsoDate(start) ?? formatIsoDate(end) ?? NO_DATES
  const isSameMonth = isoDate(from).slice(0, 7) === isoDate(to).slice(0, 7)
  if (!isSameMonth) return `${DAY.format(from)}–${DAY.format(to)}`
  if (from.getTime() === to.getTime()) return DAY.format(from)
  // 2024-03-04 to 2024-03-09 gives "4–9 Mar 2024"; days in different months are both written out
  // in full.
  return `${from.getUTCDate()}–${to.getUTCDate()} ${SHORT_MONTH.format(from)}`
}

function monthLabel(year: number, month: number): string {
  if (!Number.isInteger(month) || month < 1 || month > 12) return CURRENT_MONTH
  // Only the month's name is taken from the date. The year is put in as it came, since `Date.UTC`
  // would read 0 to 99 as 1900 to 1999.
  return `${MONTH_NAME.format(Date.UTC(2000, month - 1))} ${year}`
}

function rangeLabel(start: unknown, days: number): string {
  const from = parseIsoDate(start)
  if (!from) return days ? `Next ${counted(days, 'day')}` : NO_DATES
  // The first day counts: 3 days from 2024-03-30 adds two and ends on 2024-04-01.
  const to = new Date(from.getTime() + (days - 1) * DAY_MS)
  // A huge count leaves the range of `Date`; this has to be known before `isoDate` is called,
  // which would throw.
  const isOneDay = !days || Number.isNaN(to.getTime())
  return isOneDay ? DAY.format(from) : formatDateRange(start, isoDate(to))
}

function offsetLabel(base: unknown, offset: number | undefined): string {
  const date = formatIsoDate(base)
  if (!date || offset === undefined) return NO_DATES
  if (offset === 0) return date
  // The sign moves into the word: -2 is told as 2 with "before".
  const days = Math.abs(offset)
  return `${counted(days, 'day')} ${offset > 0 ? 'after' : 'before'} ${date}`
}

/**
 * Numbers written as text are not accepted, nor are NaN and the infinities.
 */
const numberOf = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined

/** The stream hands a target on as it came, so that each member is checked here. */
export function calendarActivityLabel(target: JsonRecord | undefined): string {
  switch (target?.kind) {
    case 'month': {
      const year = numberOf(target.year)
      const month = numberOf(target.month)
      // Zero counts as missing here; a month such as 13 passes and is caught by `monthLabel`.
      return year && month ? monthLabel(year, month) : CURRENT_MONTH
    }
    case 'range':
      return rangeLabel(target.start, numberOf(target.days) ?? 0)
    case 'offset':
      return offsetLabel(target.base, numberOf(target.offset_days))
    case 'difference':
      // Both ends are required, or `formatDateRange` would show a single day as if it were a
      // difference.
      return target.start && target.end ? formatDateRange(target.start, target.end) : NO_DATES
    default:
      return NO_DATES
  }
}

export function calendarToolCallActivityCopy(
  activity: LiveActivity,
): ToolCallActivityCopy | undefined {
  if (!DATE_TOOLS.has(activity.tool?.trim() ?? '')) return undefined
  const label = calendarActivityLabel(activity.calendarTarget)
  return { iconKey: 'calendar', prefix: 'Checking dates', label }
}

const INVITATION_PROVIDERS = {
  google: 'Google Calendar invitation',
  microsoft: 'Microsoft Calendar invitation',
}

/** Answers to an invitation. */
export function calendarActionActivityCopy(
  activity: LiveActivity,
): ToolCallActivityCopy | undefined {
  const tool = activity.tool?.trim()
  if (tool === 'respondToCalendarEvent') {
    const provider = activity.calendarProvider
    const label = provider ? INVITATION_PROVIDERS[provider] : 'Calendar invitation'
    return { iconKey: 'calendar', prefix: 'Responding', label }
  }
  if (tool !== 'proposeNewMicrosoftCalendarTime') return undefined
  return {
    iconKey: 'calendar',
    prefix: 'Proposing a new time for',
    label: INVITATION_PROVIDERS.microsoft,
  }
}
