import {
  addDays,
  type DayRange,
  daysBetween,
  endOf,
  localDay,
  monthGrid,
  monthStart,
  weekStart,
} from './localDates'

export type CalendarView = 'day' | 'week' | 'month'

export interface CalendarRange extends DayRange {
  /** The days that are read. Of a month, those that the deployment knows. */
  loaded: DayRange
}

/** The days of which the deployment reads the calendars. */
export interface SyncedDays {
  today: Date
  /** 1 while the deployment has not told. */
  pastDays: number
}

/** Why people can't turn to days that the deployment does not read. */
export const NOT_SYNCED = 'The calendar is only read for the days around today.'

/** No deployment is asked for more days at once. */
const MAX_WINDOW_DAYS = 31
/** How far ahead people can turn. */
const HORIZON_DAYS = 30

export const syncedFrom = ({ today, pastDays }: SyncedDays): Date => addDays(today, -pastDays)

/** What a view shows around a date. */
export function calendarRange(view: CalendarView, date: Date, synced: SyncedDays): CalendarRange {
  if (view === 'month') {
    const grid = monthGrid(monthStart(date))
    return { ...grid, loaded: syncedPartOf(grid, synced) }
  }
  const range =
    view === 'week' ? { start: weekStart(date), days: 7 } : { start: localDay(date), days: 1 }
  return { ...range, loaded: range }
}

function syncedPartOf(grid: DayRange, synced: SyncedDays): DayRange {
  const from = syncedFrom(synced)
  const start = from > grid.start && from < endOf(grid) ? from : grid.start
  const syncedTo = addDays(synced.today, MAX_WINDOW_DAYS)
  const limits = [
    endOf(grid),
    addDays(start, MAX_WINDOW_DAYS),
    ...(syncedTo > start ? [syncedTo] : []),
  ]
  const end = Math.min(...limits.map(Number))
  return { start, days: daysBetween(start, new Date(end)) }
}

/** The days that people can choose. */
export const navigableDays = (synced: SyncedDays, windowDays = HORIZON_DAYS): DayRange => ({
  start: syncedFrom(synced),
  days: synced.pastDays + Math.min(windowDays, HORIZON_DAYS),
})

/** All days that the deployment knows. */
export const syncedDays = (synced: SyncedDays): DayRange => ({
  start: syncedFrom(synced),
  days: synced.pastDays + MAX_WINDOW_DAYS,
})

/** The same in as few reads as it allows. */
export function syncedWindows(synced: SyncedDays): DayRange[] {
  const { start, days } = syncedDays(synced)
  return Array.from({ length: Math.ceil(days / MAX_WINDOW_DAYS) }, (_, index) => ({
    start: addDays(start, index * MAX_WINDOW_DAYS),
    days: Math.min(MAX_WINDOW_DAYS, days - index * MAX_WINDOW_DAYS),
  }))
}

/** Where the week or month begins that lies so many pages from the one of a date. */
const pageStart = (view: CalendarView, date: Date, pages: number): Date =>
  view === 'month' ? monthStart(date, pages) : addDays(weekStart(date), 7 * pages)

/** The date to which people turn; null where the deployment knows nothing of that page. */
export function turnedDate(
  view: CalendarView,
  date: Date,
  step: 1 | -1,
  synced: SyncedDays,
): Date | null {
  if (view === 'day') return null
  const isKnown =
    step === 1
      ? pageStart(view, date, 1) <= addDays(synced.today, HORIZON_DAYS)
      : pageStart(view, date, 0) > syncedFrom(synced)
  return isKnown ? pageStart(view, date, step) : null
}
