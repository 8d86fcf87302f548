import type { CalendarEvent } from '@renderer/services/loomwell/calendar/calendarRecords'
import { systemZone } from '@renderer/kit/lib/localFormat'
import { fullDayName, zoneName } from '../dates/dateWords'
import { eventTime } from '../dates/eventDays'
import { addDays, dateKey } from '../dates/localDates'

/** At noon, so that no change of the clocks moves it to another day. */
const dayOf = (date: string) => new Date(`${date}T12:00`)

/** "Monday, May 4, 2026", with the last day of an event that goes on. */
export function eventDates(event: CalendarEvent): string {
  const { isAllDay, startDate, endDate, start, end } = event
  const first = isAllDay && startDate ? dayOf(startDate) : new Date(start)
  const last = isAllDay ? (endDate ? addDays(dayOf(endDate), -1) : first) : new Date(end)
  const goesOn = dateKey(last) > dateKey(first)
  return goesOn ? `${fullDayName(first)} – ${fullDayName(last)}` : fullDayName(first)
}

/** "10:00 AM – 11:00 AM · Central European Time" */
export const eventHours = (event: CalendarEvent): string =>
  event.isAllDay ? eventTime(event) : `${eventTime(event)} · ${zoneName(systemZone())}`

/** The zone of the event's calendar, where it is another one than that of this computer. */
export function otherZone({ timezone }: CalendarEvent): string | null {
  const name = timezone && zoneName(timezone)
  return name && name !== zoneName(systemZone()) ? name : null
}
