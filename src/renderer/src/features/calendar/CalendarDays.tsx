/*
 * Chooses what stands in the body of the calendar for one reading. A known but empty list of
 * sources gives only the invitation to connect; otherwise a status comes first, then the list,
 * timeline or grid of the view. The events reach all three through `eventView`, while `reading`
 * tells how far they can be relied on.
 */
import type { CalendarEvent } from '@renderer/services/loomwell/calendar/calendarRecords'
import { classNames } from '@renderer/kit/controls/classNames'
import { CalendarStatus, ConnectCalendar } from './CalendarStatus'
import type { CalendarView } from './dates/calendarRange'
import { isOnDay } from './dates/eventDays'
import { daysOf } from './dates/localDates'
import { AgendaList, AgendaPlaceholder } from './day/AgendaList'
import type { EventView } from './events/eventView'
import { MonthGrid } from './month/MonthGrid'
import type { CalendarReading } from './reading/useCalendarReading'
import { WeekTimeline } from './week/WeekTimeline'

interface CalendarDaysProps {
  view: CalendarView
  date: Date
  reading: CalendarReading
  eventView: EventView
  onShow(view: CalendarView, date: Date): void
}

/** The events of a day, week or month, and what has to be said besides. */
export function CalendarDays({ view, date, reading, eventView, onShow }: CalendarDaysProps) {
  const { range, error, events, isAnswered, isKnown, sources } = reading
  // Only a list that is there and empty counts. While `sources` is still missing, the comparison
  // is false and the page goes on to its loading state.
  if (sources?.length === 0) return <ConnectCalendar />

  // Looks at the days of the range only, so an event outside them does not keep the status from
  // saying that there are none.
  const hasEvents = daysOf(range).some((day) => events.some(isOnDay(day)))
  /** With a single calendar on screen it goes without saying. */
  const sourceNameOf = ({ sourceId }: CalendarEvent) =>
    sources && sources.filter(({ selected }) => selected).length > 1
      ? (sources.find(({ id }) => id === sourceId)?.name ?? 'Calendar')
      : undefined
  // The placeholder needs all three to be missing: an answer, an event in the range and an error.
  // After an error the list is drawn even when empty.
  return (
    <>
      <CalendarStatus reading={reading} hasEvents={hasEvents} isList={view === 'day'} />
      <div
        className={classNames('calendar-view', !isAnswered && 'is-loading')}
        aria-busy={!isAnswered}
      >
        {view === 'day' &&
          (isAnswered || hasEvents || error ? (
            <AgendaList {...{ date, sourceNameOf }} {...eventView} />
          ) : (
            <AgendaPlaceholder />
          ))}
        {view === 'week' && <WeekTimeline range={range} {...eventView} />}
        {view === 'month' && (
          <MonthGrid
            {...{ month: date, range, isKnown }}
            onChooseDay={(day) => onShow('day', day)}
            {...eventView}
          />
        )}
      </div>
    </>
  )
}
