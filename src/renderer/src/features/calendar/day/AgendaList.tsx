/*
 * Shows the events of one day as a column of buttons. `eventsOn` takes the day's events out of the
 * shared view, which also supplies the colour, the present minute and the opened id. A press hands
 * both the event and the day back through `onOpen`. A second component draws three empty rows,
 * hidden from assistive technology.
 */
import type { CalendarEvent } from '@renderer/services/loomwell/calendar/calendarRecords'
import { classNames } from '@renderer/kit/controls/classNames'
import { dayName } from '../dates/dateWords'
import { eventsOn, eventTime, isOver } from '../dates/eventDays'
import type { EventView } from '../events/eventView'
import './AgendaList.css'

interface AgendaListProps extends EventView {
  date: Date
  /** The name of an event's calendar; undefined while only one is shown. */
  sourceNameOf(event: CalendarEvent): string | undefined
}

/** The events of one day, one after the other. */
export function AgendaList({ date, sourceNameOf, ...view }: AgendaListProps) {
  // Under the title, `filter(Boolean)` drops a missing calendar name or place before the join, so
  // the dot appears only between two words.
  return (
    <section className="agenda-list" aria-label={dayName(date)}>
      {eventsOn(view.events, date).map((event) => (
        <button
          key={event.id}
          type="button"
          className={classNames('agenda-event', isOver(event, view.now) && 'is-past')}
          style={{ '--source': view.colorOf(event.sourceId) }}
          aria-current={event.id === view.openedId || undefined}
          onClick={() => view.onOpen(event, date)}
        >
          <time>{eventTime(event, date)}</time>
          <div>
            <b>{event.title}</b>
            <span>{[sourceNameOf(event), event.location].filter(Boolean).join(' · ')}</span>
          </div>
        </button>
      ))}
    </section>
  )
}

/** The shape of what comes. */
export const AgendaPlaceholder = () => (
  <div className="agenda-placeholder" aria-hidden="true">
    {[180, 240, 140].map((width) => (
      <div key={width}>
        <i style={{ width: 108 }} />
        <i style={{ width }} />
      </div>
    ))}
  </div>
)
