import type { CSSProperties, ReactNode } from 'react'
import type { CalendarEvent } from '@renderer/services/loomwell/calendar/calendarRecords'
import { classNames } from '@renderer/kit/controls/classNames'
import { eventTime, isOver } from '../dates/eventDays'
import './EventButton.css'
import type { EventView } from './eventView'

interface EventButtonProps {
  event: CalendarEvent
  /** The day on which it stands. */
  date: Date
  view: EventView
  className?: string
  /** There is room for one line. */
  isShort?: boolean
  style?: CSSProperties
  /** Stands after the title. */
  children?: ReactNode
}

/** An event among others. What is over steps back; the one whose details are open comes forward. */
export function EventButton({
  event,
  date,
  view,
  className,
  isShort,
  style,
  children,
}: EventButtonProps) {
  const time = eventTime(event, date)
  return (
    <button
      type="button"
      className={classNames(
        'calendar-event',
        className,
        isShort && 'is-short',
        isOver(event, view.now) && 'is-past',
      )}
      style={{ ...style, '--source': view.colorOf(event.sourceId) }}
      aria-label={`${event.title}, ${time}`}
      aria-current={event.id === view.openedId || undefined}
      // A `title` would be read out after the name, which says the same.
      data-tooltip={`${event.title}\n${time}`}
      onClick={() => view.onOpen(event, date)}
    >
      <b>{event.title}</b>
      {children}
    </button>
  )
}
