/*
 * Puts the calendar page together and owns what its parts share: the place (view and date), the
 * reading of events, the opened event and the folding side panel. The clock gives today, place and
 * today give the range, and the reading gives the events that the navigator, the days and the
 * details all draw from. Moves to another date or view go through `turnTo`, which also closes the
 * details.
 */
import { useState } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { useClock } from '@renderer/kit/controls/useClock'
import { ListEdge } from '@renderer/kit/pages/ListEdge'
import { useNavigate } from '@renderer/kit/router/Router'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { sessionScopeKey } from '@renderer/services/session/scopeKeys'
import { CalendarDays } from './CalendarDays'
import { CalendarHead } from './CalendarHead'
import '@renderer/kit/pages/PageSheet.css'
import './CalendarPage.css'
import { CalendarConversation } from './conversation/CalendarConversation'
import { calendarRange, type CalendarView, syncedFrom } from './dates/calendarRange'
import { localDay } from './dates/localDates'
import { EventDetails } from './details/EventDetails'
import type { EventView } from './events/eventView'
import { useCalendarReading } from './reading/useCalendarReading'
import { CalendarSources } from './side/CalendarSources'
import { DateNavigator } from './side/DateNavigator'
import { sourceColors } from './side/sourceColors'
import { useFoldedSide } from './side/useFoldedSide'
import { useCalendarPlace } from './useCalendarPlace'

const MINUTE_MS = 60_000

/** The events of all calendars that a person has connected. */
export function CalendarPage() {
  // Nothing is drawn without a connection. The key starts the page afresh when the session's scope
  // changes, so that an opened event of one session does not stay for the next.
  const connection = useConnection()
  return (
    connection && <Calendar key={sessionScopeKey(connection.session)} connection={connection} />
  )
}

interface Opened {
  id: string
  /** The day on which it was pressed. */
  day: Date
}

function Calendar({ connection }: { connection: Connection }) {
  const navigate = useNavigate()
  const now = useClock(true, MINUTE_MS, connection.clock)
  const today = localDay(now)
  const { view, date, show } = useCalendarPlace(today)
  // The range is worked out in a callback because it depends on the synced days, which the reading
  // itself supplies.
  const reading = useCalendarReading(connection, today, (synced) =>
    calendarRange(view, date, synced),
  )
  const { range, synced, sources, events } = reading
  // Only the id and the day are kept, and the event is looked up anew at each render. So the
  // details follow a refreshed event, and go away when it is no longer among the events.
  const [opened, setOpened] = useState<Opened | null>(null)
  const openedEvent = events.find(({ id }) => id === opened?.id)
  const side = useFoldedSide()

  // Closes the details first, since they belong to a press on the page that is being left. Without
  // `nextDate`, the choice of date is left to `show`.
  function turnTo(next: CalendarView, nextDate?: Date) {
    setOpened(null)
    show(next, nextDate)
  }

  // Takes all sources, not just the selected ones, so that the set of ids does not change when a
  // calendar is switched on or off.
  const colorOf = sourceColors((sources ?? []).map(({ id }) => id))
  // One object for all views, so that list, timeline and grid agree on time, colours and the
  // opened event.
  const eventView: EventView = {
    now,
    today,
    syncedFrom: syncedFrom(synced),
    events,
    colorOf,
    openedId: openedEvent?.id ?? null,
    onOpen: ({ id }, day) => setOpened({ id, day }),
  }
  const isOneDay = view === 'day'
  // In week and month the details get a side from the pressed day: `getDay()` is 0 for Sunday, so
  // Sunday to Wednesday (0 to 3) give 'end' and Thursday to Saturday (4 to 6) give 'start'. A
  // single day gives no side.
  return (
    <div
      className={classNames(
        'calendar-page page-with-sheet',
        isOneDay && openedEvent && 'calendar-page--beside',
        side.isOpen && 'calendar-page--side-open',
      )}
      onKeyDown={side.closeByKey}
    >
      <h1 className="visually-hidden">Calendar</h1>
      <section ref={side.panel} className="calendar-side" aria-label="Your calendars" tabIndex={-1}>
        <DateNavigator
          today={today}
          selected={isOneDay ? date : today}
          shown={date}
          available={reading.available}
          events={events}
          band={view === 'week' ? range : undefined}
          onPick={(picked) => {
            // Keeps the view: a day picked while the week is shown turns to a week, not to that
            // day alone.
            turnTo(view, picked)
            side.close()
          }}
        />
        <CalendarConversation
          connection={connection}
          onCalendarChanged={() => void reading.refresh()}
        >
          <CalendarSources sources={sources ?? []} colorOf={colorOf} onSelect={reading.select} />
        </CalendarConversation>
      </section>
      <ListEdge label="Resize your calendars" />
      <section
        className="calendar-agenda page-sheet"
        aria-label="Calendar agenda"
        onPointerDownCapture={side.closeByPress}
        // Takes the focus when a day of the month is chosen, which leaves with the month.
        tabIndex={-1}
      >
        <CalendarHead {...{ view, date, range, synced, side }} onShow={turnTo} />
        <CalendarDays {...{ view, date, reading, eventView }} onShow={turnTo} />
      </section>
      {opened && openedEvent && (
        <EventDetails
          key={openedEvent.id}
          event={openedEvent}
          now={now}
          sourceName={sources?.find(({ id }) => id === openedEvent.sourceId)?.name}
          color={colorOf(openedEvent.sourceId)}
          side={isOneDay ? undefined : opened.day.getDay() < 4 ? 'end' : 'start'}
          onClose={() => setOpened(null)}
          onOpenRecordings={(recordingId) =>
            navigate(
              recordingId
                ? `/recordings?${new URLSearchParams({ recording: recordingId })}`
                : '/recordings',
            )
          }
        />
      )}
    </div>
  )
}
