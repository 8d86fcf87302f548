import { MapPin, X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import type {
  CalendarAttendee,
  CalendarEvent,
} from '@renderer/services/loomwell/calendar/calendarRecords'
import { classNames } from '@renderer/kit/controls/classNames'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import { usePageEscape } from '@renderer/kit/controls/usePageEscape'
import './EventDetails.css'
import { eventDates, eventHours, otherZone } from './eventDates'
import { LinkifiedText } from './LinkifiedText'
import { responseLabel } from './meeting'
import { MeetingActions } from './MeetingActions'

interface EventDetailsProps {
  event: CalendarEvent
  now: number
  /** Absent for a calendar that isn't listed. */
  sourceName?: string
  color: string
  /** Over a week or month they lie on the side away from the event. */
  side?: 'start' | 'end'
  onClose(): void
  /** Opens the recordings, with one of them if it is named. */
  onOpenRecordings(recordingId?: string): void
}

/** All that is known of an event, and what can be done with the meeting. Key it by the event. */
export function EventDetails(props: EventDetailsProps) {
  const { event, now, sourceName, color, side, onClose, onOpenRecordings } = props
  const panel = useRef<HTMLElement>(null)
  useFocusReturn()
  useEffect(() => panel.current?.focus({ preventScroll: true }), [])
  usePageEscape(onClose)

  const zone = otherZone(event)
  return (
    <aside
      ref={panel}
      className={classNames(
        'event-details page-sheet',
        side && 'event-details--over',
        side === 'start' && 'event-details--start',
      )}
      style={{ '--source': color }}
      aria-label="Calendar event details"
      tabIndex={-1}
    >
      <header>
        <i />
        <h2>{event.title}</h2>
        <IconButton
          variant="borderless"
          size="sm"
          aria-label="Close event details"
          title="Close event details"
          onClick={onClose}
        >
          <X />
        </IconButton>
        {sourceName && <span>{sourceName}</span>}
      </header>
      <div className="event-body">
        <div className="event-when">
          <b>{eventDates(event)}</b>
          <span>{eventHours(event)}</span>
          {zone && <span>Calendar timezone: {zone}</span>}
        </div>
        {event.location && (
          <p className="event-place">
            <MapPin />
            <span>
              <LinkifiedText text={event.location} />
            </span>
          </p>
        )}
        {event.description && (
          <p className="event-text">
            <LinkifiedText text={event.description} />
          </p>
        )}
        {event.attendees.length > 0 && <Attendees attendees={event.attendees} />}
      </div>
      <MeetingActions {...{ event, now, onOpenRecordings }} />
    </aside>
  )
}

const Attendees = ({ attendees }: { attendees: readonly CalendarAttendee[] }) => (
  <>
    <h3>Attendees</h3>
    <ul>
      {attendees.map(({ name, email, response }, index) => (
        <li key={index}>
          <div>
            <b>{name || email}</b>
            {name && email && <span>{email}</span>}
          </div>
          {response && <em>{responseLabel(response)}</em>}
        </li>
      ))}
    </ul>
  </>
)
