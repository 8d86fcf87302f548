/*
 * Checks a calendar target of unknown shape and rebuilds it from the fields its kind needs. Dates
 * and numbers go through shared validators first, and a target that lacks a required part is
 * dropped whole.
 */
import { isRecord } from '@shared/json/records'
import { boundedInteger, safeDateOnly, stringField } from './values'

/** The dates that a calendar tool looked at, each written as `YYYY-MM-DD`. */
export type CalendarTarget =
  | { kind: 'month'; year: number; month: number }
  | { kind: 'range'; start: string; end?: string; days?: number }
  | { kind: 'offset'; base: string; offset_days: number }
  | { kind: 'difference'; start: string; end: string }

const MAX_DAYS = 366

export function normalizeCalendarTarget(value: unknown): CalendarTarget | undefined {
  if (!isRecord(value)) return undefined
  const start = safeDateOnly(value.start)
  const end = safeDateOnly(value.end)
  switch (stringField(value.kind)) {
    case 'month': {
      const year = boundedInteger(value.year, 1, 9999)
      const month = boundedInteger(value.month, 1, 12)
      // Both ranges start at 1, so a valid value is never zero and a plain truth test is enough.
      return year && month ? { kind: 'month', year, month } : undefined
    }
    case 'range': {
      const days = boundedInteger(value.days, 1, MAX_DAYS)
      // A start needs an end or a number of days beside it, and both are kept when both are given.
      return start && (end || days) ? { kind: 'range', start, end, days } : undefined
    }
    case 'offset': {
      const base = safeDateOnly(value.base)
      const offset = boundedInteger(value.offset_days ?? value.offsetDays, -MAX_DAYS, MAX_DAYS)
      // An offset of 0 is valid, so it is compared with `undefined`; a truth test would reject it.
      return base && offset !== undefined
        ? { kind: 'offset', base, offset_days: offset }
        : undefined
    }
    case 'difference':
      return start && end ? { kind: 'difference', start, end } : undefined
    default:
      return undefined
  }
}
