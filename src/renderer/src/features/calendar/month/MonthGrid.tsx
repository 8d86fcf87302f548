/*
 * Draws a month as a grid of days, each with its number, its first events and a count of the rest.
 * `MonthGrid` turns the range into days and tells each whether it belongs to the month and has
 * been read; `MonthDay` picks the events, and `MonthEvent` decides whether a clock time stands
 * beside the title. Pressing a number or the count chooses the day, pressing an event opens it.
 */
import { useEffect } from 'react'
import type { CalendarEvent } from '@renderer/services/loomwell/calendar/calendarRecords'
import { classNames } from '@renderer/kit/controls/classNames'
import { pressable } from '@renderer/kit/controls/pressable'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { NOT_SYNCED } from '../dates/calendarRange'
import { clockTimeOf, dayName, shortDayName, weekdayName } from '../dates/dateWords'
import { eventsOn } from '../dates/eventDays'
import { dateKey, type DayRange, daysOf, isSameDay } from '../dates/localDates'
import { EventButton } from '../events/EventButton'
import type { EventView } from '../events/eventView'
import './MonthGrid.css'

const VISIBLE_EVENTS = 3

interface MonthGridProps extends EventView {
  /** Any date in it. */
  month: Date
  range: DayRange
  /** Whether the events of a day have been read. */
  isKnown(day: Date): boolean
  onChooseDay(day: Date): void
}

/** The weeks of a month, with the first events of each day. */
export function MonthGrid({ month, range, isKnown, onChooseDay, ...view }: MonthGridProps) {
  // Does nothing on mounting; the cleanup runs when the grid goes away. The agenda is looked up at
  // that moment, not when the effect is set up.
  useEffect(() => () => recoverFocus(document.querySelector('.calendar-agenda')), [])
  // The first seven days also supply the weekday names above the columns, so the range has to
  // begin on the first day of a week.
  const days = daysOf(range)
  return (
    <section className="month-grid" aria-label="Month grid">
      {days.slice(0, 7).map((date) => (
        <span key={date.getDay()} aria-hidden="true">
          {weekdayName(date)}
        </span>
      ))}
      {days.map((date) => (
        <MonthDay
          key={dateKey(date)}
          {...{ date, view }}
          isOutside={date.getMonth() !== month.getMonth()}
          isKnown={isKnown(date)}
          onChoose={() => onChooseDay(date)}
        />
      ))}
    </section>
  )
}

interface MonthDayProps {
  date: Date
  view: EventView
  isOutside: boolean
  isKnown: boolean
  onChoose(): void
}

function MonthDay({ date, view, isOutside, isKnown, onChoose }: MonthDayProps) {
  // A day that has not been read shows no events, even if one that reaches into it is already in
  // the view.
  const events = isKnown ? eventsOn(view.events, date) : []
  // With five events three are shown and the button says "2 more"; with three or fewer this is
  // zero or negative and there is no button.
  const rest = events.length - VISIBLE_EVENTS
  const isToday = isSameDay(date, view.today)
  // The look of an unsynced day also covers days before `syncedFrom`, but only a day that is not
  // known has its number disabled.
  return (
    <div
      className={classNames('month-day', (!isKnown || date < view.syncedFrom) && 'is-unsynced')}
      role="group"
      aria-label={dayName(date)}
    >
      <button
        type="button"
        className={classNames('month-number', isOutside && 'is-outside', isToday && 'is-today')}
        aria-label={`Show ${dayName(date)}`}
        aria-description={isToday ? 'Today' : undefined}
        onClick={onChoose}
        {...pressable({ disabled: !isKnown && NOT_SYNCED })}
      >
        {date.getDate() === 1 ? shortDayName(date) : date.getDate()}
      </button>
      {events.slice(0, VISIBLE_EVENTS).map((event) => (
        <MonthEvent key={event.id} {...{ event, date, view }} />
      ))}
      {rest > 0 && (
        <button type="button" className="month-more" onClick={onChoose}>
          {rest} more
        </button>
      )}
    </div>
  )
}

function MonthEvent(props: { event: CalendarEvent; date: Date; view: EventView }) {
  // `date` has to be the start of its day for the comparison below. An event from 22:00 on Monday
  // to 02:00 on Tuesday shows its time on Monday; on Tuesday it began before the day and shows the
  // title alone.
  const { event, date } = props
  if (event.isAllDay) return <EventButton {...props} />
  return (
    <EventButton {...props} className="calendar-event--timed">
      {event.start >= date.getTime() && <span>{clockTimeOf(event.start)}</span>}
    </EventButton>
  )
}
