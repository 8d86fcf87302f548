import { useLayoutEffect, useRef } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { dayName, hourLabel, weekdayName } from '../dates/dateWords'
import { eventsOn, eventTime } from '../dates/eventDays'
import { dateKey, daysOf, isInRange, isSameDay, type DayRange } from '../dates/localDates'
import { EventButton } from '../events/EventButton'
import type { EventView } from '../events/eventView'
import { layoutDay, minuteOfDay, type TimelineBlock } from './layoutDay'
import './WeekTimeline.css'

const HOUR_HEIGHT = 48
const HOURS = Array.from({ length: 23 }, (_, index) => index + 1)
/** Lower blocks have no room for a second line. */
const TWO_LINES = 34
/** Where a week without today begins, unless something happens earlier. */
const MORNING = 8 * 60

const heightOf = (minutes: number) => (minutes / 60) * HOUR_HEIGHT

/** Days beside each other, over the hours. */
export function WeekTimeline({ range, ...view }: EventView & { range: DayRange }) {
  const days = daysOf(range).map((date) => {
    const allDay = eventsOn(view.events, date).filter(({ isAllDay }) => isAllDay)
    return { date, allDay, blocks: layoutDay(view.events, date) }
  })
  const scroller = useFirstHours(
    range,
    view,
    days.flatMap(({ blocks }) => blocks),
  )
  return (
    <section className="week-timeline" aria-label="Week timeline">
      <div className="week-head">
        <span />
        {days.map(({ date }) => (
          <div key={dateKey(date)} className={isSameDay(date, view.today) ? 'is-today' : undefined}>
            {weekdayName(date)} <b>{date.getDate()}</b>
          </div>
        ))}
      </div>
      {days.some(({ allDay }) => allDay.length > 0) && (
        <div className="week-all-day">
          <span aria-hidden="true">All day</span>
          {days.map(({ date, allDay }) => (
            <div
              key={dateKey(date)}
              {...(allDay.length > 0 && { role: 'group', 'aria-label': dayName(date) })}
            >
              {allDay.map((event) => (
                <EventButton key={event.id} {...{ event, date, view }} isShort />
              ))}
            </div>
          ))}
        </div>
      )}
      <div className="week-scroll" ref={scroller}>
        <div className="week-hours">
          <ol aria-hidden="true">
            {HOURS.map((hour) => (
              <li key={hour} style={{ top: heightOf(hour * 60) }}>
                {hourLabel(hour)}
              </li>
            ))}
          </ol>
          {days.map(({ date, blocks }) => (
            <DayColumn key={dateKey(date)} {...{ date, blocks, view }} />
          ))}
        </div>
      </div>
    </section>
  )
}

interface DayColumnProps {
  date: Date
  blocks: readonly TimelineBlock[]
  view: EventView
}

function DayColumn({ date, blocks, view }: DayColumnProps) {
  const isUnsynced = date < view.syncedFrom
  return (
    <div
      className={classNames('week-day', isUnsynced && 'is-unsynced')}
      role="group"
      aria-label={dayName(date)}
      title={isUnsynced ? 'Not synced' : undefined}
    >
      {/* Behind the events: a line through its title would say that one is cancelled. */}
      {isSameDay(date, view.today) && (
        <div className="week-now" style={{ top: heightOf(minuteOfDay(view.now)) }}>
          <span className="visually-hidden">Today</span>
        </div>
      )}
      {blocks.map(({ event, startMinute, endMinute, column, columns }) => {
        const height = heightOf(endMinute - startMinute)
        return (
          <EventButton
            key={event.id}
            {...{ event, date, view }}
            className={columns > 1 ? 'is-narrow' : undefined}
            isShort={height < TWO_LINES}
            style={{
              top: heightOf(startMinute) + 1,
              height: height - 2,
              left: `calc(${(column / columns) * 100}% + 2px)`,
              width: `calc(${100 / columns}% - 4px)`,
            }}
          >
            <span>{inTwoParts(eventTime(event, date))}</span>
          </EventButton>
        )
      })}
    </div>
  )
}

/** When an event ends goes out of sight as a whole where it doesn't fit: the height of the event says it, too. */
const inTwoParts = (time: string) =>
  time.replace(/[–·] .*/, (end) => end.replaceAll(' ', '\u2060\u00a0'))

/**
 * Begins at the present hour, or with the morning's first event. It doesn't follow the clock: people may have
 * scrolled elsewhere.
 */
function useFirstHours(
  range: DayRange,
  { now, today }: EventView,
  blocks: readonly TimelineBlock[],
) {
  const scroller = useRef<HTMLDivElement>(null)
  const first = Math.min(MORNING, ...blocks.map(({ startMinute }) => startMinute))
  const hasToday = isInRange(today, range)
  const hasEvents = blocks.length > 0
  useLayoutEffect(() => {
    const minute = (hasToday ? minuteOfDay(now) : first) - 30
    scroller.current?.scrollTo({ top: heightOf(Math.max(0, minute)) })
    // oxlint-disable-next-line react/exhaustive-deps -- Only another week, or its first event, moves it.
  }, [dateKey(range.start), hasToday, hasEvents])
  /** Whole-day events come and go above the hours, which stay where they are on screen. */
  const place = useRef<number>(undefined)
  useLayoutEffect(() => {
    const hours = scroller.current
    if (!hours) return
    const { offsetTop } = hours
    hours.scrollTop += offsetTop - (place.current ?? offsetTop)
    place.current = offsetTop
  })
  return scroller
}
