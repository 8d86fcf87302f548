/*
 * Shows one event in a side panel: its dates, hours, place, text and attendees, with the meeting's
 * buttons at the foot. On mounting, the panel takes the focus and scrolls itself into view.
 * Wording comes from the date helpers, links in free text from `LinkifiedText`, and what can be
 * done at the given moment is decided in `MeetingActions`.
 */
import { MapPin, X } from 'lucide-react'
import { useEffect, useId, useRef } from 'react'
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
  /**
   * Only handed on to `MeetingActions`, which works out from it whether the meeting is ahead,
   * running or over.
   */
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
  // Prefixes the ids of title and times, which `aria-describedby` joins into the panel's
  // description; two panels in one document would not clash.
  const id = useId()
  // Stands before the effect below because effects of one component run in the order of their
  // hooks, and that one moves the focus.
  useFocusReturn()
  // The empty list lets this run once per mount. Another event shown without a new key would
  // neither take the focus nor scroll.
  useEffect(() => {
    // `preventScroll` leaves the scrolling to the call that follows. The panel can take focus only
    // because of its `tabIndex` of -1, which also keeps it out of the tab order.
    panel.current?.focus({ preventScroll: true })
    // In a low window it begins below the edge.
    panel.current?.scrollIntoView()
  }, [])
  usePageEscape(onClose)

  // Null when the calendar has no zone or its name equals that of this computer's; the line about
  // it is then left out.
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
      aria-describedby={`${id}-title ${id}-when`}
      tabIndex={-1}
    >
      <header>
        <i />
        <h2 id={`${id}-title`}>{event.title}</h2>
        <IconButton
          variant="borderless"
          size="sm"
          aria-label="Close event details"
          title="Close event details"
          onClick={onClose}
        >
          <X />
        </IconButton>
        {sourceName && <p>{sourceName}</p>}
      </header>
      <div className="event-body">
        <div className="event-when" id={`${id}-when`}>
          <p>
            <b>{eventDates(event)}</b>
          </p>
          <p>{eventHours(event)}</p>
          {zone && <p>Calendar timezone: {zone}</p>}
        </div>
        {event.location && (
          <div className="event-place">
            <MapPin />
            <p>
              <LinkifiedText text={event.location} />
            </p>
          </div>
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

/**
 * The position serves as key, since name and email may each be empty. An attendee without a name
 * shows the email in its place, and it is then not repeated below.
 */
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
