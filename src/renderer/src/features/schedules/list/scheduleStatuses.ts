/*
 * Lists the statuses that the filter offers, with the label and tone of their pills; ScheduleList
 * and ScheduleTools both read from it.
 */
import type { StatusPillProps } from '@renderer/kit/controls/StatusPill'

interface ScheduleStatus {
  value: string
  label: string
  tone: StatusPillProps['tone']
}

/** In the order of the filter. */
export const SCHEDULE_STATUSES: readonly ScheduleStatus[] = [
  { value: 'active', label: 'Active', tone: 'good' },
  { value: 'scheduled', label: 'Scheduled', tone: 'neutral' },
  { value: 'completed', label: 'Completed', tone: 'neutral' },
  { value: 'cancelled', label: 'Cancelled', tone: 'off' },
]

/**
 * Derived from the table, so a status added there can be filtered at once.
 */
export const ALL_STATUSES: readonly string[] = SCHEDULE_STATUSES.map(({ value }) => value)
/** What has still to come. */
export const DEFAULT_VISIBLE_STATUSES: readonly string[] = ['active', 'scheduled']
