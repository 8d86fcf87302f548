/*
 * Defines the time ranges on offer, builds the query for a preset, and judges own dates before
 * they are asked for. The menu, its label and the date form all draw on these rules.
 */
import type { TimeRange, UsageQuery } from '@renderer/services/loomwell/admin/usageReports'
import { countDays } from '../dates'

const MOST_DAYS = 366

export const TIME_RANGES: readonly { value: TimeRange | 'custom'; label: string }[] = [
  { value: 'today', label: 'Today' },
  { value: 'yesterday', label: 'Yesterday' },
  { value: 'last_7_days', label: 'Last 7 days' },
  { value: 'last_30_days', label: 'Last 30 days' },
  { value: 'this_month', label: 'This month' },
  { value: 'last_month', label: 'Last month' },
  { value: 'last_12_months', label: 'Last 12 months' },
  { value: 'custom', label: 'Custom' },
]

export const labelOf = ({ timeRange }: UsageQuery) =>
  TIME_RANGES.find(({ value }) => value === timeRange)?.label ?? timeRange

/**
 * Twelve months are grouped by month, every other preset by day.
 */
export const queryFor = (timeRange: TimeRange): UsageQuery => ({
  timeRange,
  groupBy: timeRange === 'last_12_months' ? 'month' : 'day',
})

/** The first and the last day that somebody has chosen; empty until they have. */
export interface ChosenDays {
  first: string
  last: string
}

/** Why a report of these days cannot be asked for; empty if it can. */
export function customRangeError({ first, last }: ChosenDays, today?: string | null): string {
  if (!first || !last) return 'Choose both a start date and an end date.'
  // Both days count, hence the 1: Jan 4 to Jan 4 is 0 + 1 = 1 day. An unreadable date makes this
  // NaN, which would pass both comparisons below, so it is refused first.
  const days = countDays({ start: first, end: last }) + 1
  if (!Number.isFinite(days)) return 'Choose valid dates.'
  if (days < 1) return 'The end date must be on or after the start date.'
  // ISO dates sort as text in calendar order, so no parsing is needed. Without a known today this
  // check is skipped.
  if (today && last > today) return 'Choose dates no later than today in the Deployment timezone.'
  if (days > MOST_DAYS) return `Choose a range of ${MOST_DAYS} days or fewer.`
  return ''
}
