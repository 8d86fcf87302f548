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

/** "day" is any but today, which has a name of its own. */
export type CalendarView = 'today' | 'day' | 'week' | 'month'

/** What is on screen: for a week or month how many of them lie between it and today's. */
export interface CalendarPlace {
  view: CalendarView
  /** That of the view "day". */
  day: Date
  offset: number
}

export interface CalendarRange extends DayRange {
  /** The days that are read. Of a month, those that the deployment knows. */
  loaded: DayRange
}

/** No deployment is asked for more days at once. */
const MAX_WINDOW_DAYS = 31
/** How far ahead people can turn. */
const HORIZON_DAYS = 30

export function calendarRange(
  { view, day, offset }: CalendarPlace,
  today: Date,
  pastDays = 1,
): CalendarRange {
  if (view === 'month') {
    const grid = monthGrid(monthStart(today, offset))
    return { ...grid, loaded: loadedPartOf(grid, today, pastDays) }
  }
  const range =
    view === 'week'
      ? { start: addDays(weekStart(today), offset * 7), days: 7 }
      : { start: view === 'day' ? localDay(day) : today, days: 1 }
  return { ...range, loaded: range }
}

function loadedPartOf(grid: DayRange, today: Date, pastDays: number): DayRange {
  const gridEnd = endOf(grid)
  const syncedFrom = addDays(today, -pastDays)
  const start = syncedFrom > grid.start && syncedFrom < gridEnd ? syncedFrom : grid.start
  const limits = [gridEnd, addDays(start, MAX_WINDOW_DAYS)]
  const syncedTo = addDays(today, MAX_WINDOW_DAYS)
  if (syncedTo > start) limits.push(syncedTo)
  const end = limits.reduce((earliest, limit) => (limit < earliest ? limit : earliest))
  return { start, days: daysBetween(start, end) }
}

/** Which page of a view holds a date; 0 is the one with today. */
export function pageOffsetFor(view: CalendarView, today: Date, date: Date): number {
  if (view === 'week') return Math.round(daysBetween(weekStart(today), weekStart(date)) / 7)
  if (view !== 'month') return 0
  return (date.getFullYear() - today.getFullYear()) * 12 + date.getMonth() - today.getMonth()
}

export const lastPageOffset = (view: CalendarView, today: Date): number =>
  pageOffsetFor(view, today, addDays(today, HORIZON_DAYS))

export const firstPageOffset = (view: CalendarView, today: Date, pastDays = 1): number =>
  Math.min(0, pageOffsetFor(view, today, addDays(today, -pastDays)))
