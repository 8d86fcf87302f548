import type { CalendarEvent } from '@renderer/services/loomwell/calendar/calendarRecords'
import { clockTimeOf } from './dateWords'
import { addDays, dateKey, localDay } from './localDates'

type EventTest = (event: CalendarEvent) => boolean

/** Whether events touch a day. One that ends at midnight doesn't touch the day that begins then. */
export function isOnDay(date: Date): EventTest {
  const key = dateKey(date)
  const midnight = localDay(date).getTime()
  const nextMidnight = addDays(date, 1).getTime()
  return ({ isAllDay, startDate, endDate, start, end }) =>
    isAllDay && startDate && endDate
      ? startDate <= key && key < endDate
      : start < nextMidnight && (start >= midnight || end > midnight)
}

/** First what lasts all day: by the clocks of another zone it may begin at any hour. */
export const eventsOn = (events: readonly CalendarEvent[], date: Date): CalendarEvent[] =>
  events
    .filter(isOnDay(date))
    .sort((one, other) => Number(other.isAllDay) - Number(one.isAllDay) || one.start - other.start)

/** One that lasts all day is over with that day, whatever the clocks in the zone of its calendar say. */
export const isOver = ({ isAllDay, endDate, end }: CalendarEvent, now: number): boolean =>
  isAllDay && endDate ? endDate <= dateKey(new Date(now)) : end <= now

/** When an event is: on one of its days, or as a whole. */
export function eventTime({ isAllDay, start, end }: CalendarEvent, day?: Date): string {
  if (isAllDay) return 'All day'
  if (day) {
    const goesOn = end > addDays(day, 1).getTime()
    if (start < localDay(day).getTime())
      return goesOn ? 'Continues all day' : `Until ${clockTimeOf(end)}`
    if (goesOn) return `${clockTimeOf(start)} · continues tomorrow`
  }
  return `${clockTimeOf(start)} – ${clockTimeOf(end)}`
}
