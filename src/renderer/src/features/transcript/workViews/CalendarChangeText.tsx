import { counted } from '@shared/text/counted'
import { Fragment, type ReactNode } from 'react'
import type { CalendarChange } from '../activities/liveActivity'

const ACTIONS = {
  created: 'Created',
  updated: 'Updated',
  deleted: 'Deleted',
  responded: 'Responded',
} satisfies Record<CalendarChange['action'], string>

function eventTime(change: CalendarChange): ReactNode {
  const { start, end, start_date: day } = change
  const timeZone = change.timezone ?? undefined
  if (change.all_day && day) return `${formatCalendarDay(day)}, All day`
  if (!start) return null
  return (
    <>
      <time dateTime={start}>{formatCalendarTime(start, timeZone, !end)}</time>
      {end && `–${formatCalendarEnd(start, end, timeZone)}`}
    </>
  )
}

/** What an agent did to an event of the user's calendar, as its provider confirmed it. */
export function CalendarChangeText({ change }: { change: CalendarChange }) {
  const count = change.attendee_count
  const details = [
    ACTIONS[change.action],
    eventTime(change),
    change.provider === 'google' ? 'Google Calendar' : 'Outlook Calendar',
    count && counted(count, 'attendee'),
    change.location,
    change.scope === 'series' && 'Recurring series',
  ].filter(Boolean)
  return (
    <div role="group" aria-label="Confirmed calendar change">
      <b>{change.title}</b>
      <div className="activity-details">
        {details.map((detail, index) => (
          <Fragment key={index}>
            {index > 0 && ' · '}
            {detail}
          </Fragment>
        ))}
      </div>
    </div>
  )
}

const CLOCK_TIME = { hour: 'numeric', minute: '2-digit' } as const
const DAY = { weekday: 'short', month: 'short', day: 'numeric' } as const
const ZONE = { timeZoneName: 'short' } as const

/** In the device's time zone when nobody knows the given one. */
function formatIn(
  timeZone: string | undefined,
  date: Date,
  options: Intl.DateTimeFormatOptions,
): string {
  try {
    return new Intl.DateTimeFormat(undefined, { ...options, timeZone }).format(date)
  } catch {
    return new Intl.DateTimeFormat(undefined, options).format(date)
  }
}

const isDate = (date: Date): boolean => !Number.isNaN(date.getTime())

/** The time of an event, with the name of its zone unless that follows later in the line. */
function formatCalendarTime(value: string, timeZone?: string, withZone = true): string {
  const date = new Date(value)
  if (!isDate(date)) return value
  return formatIn(timeZone, date, { ...DAY, ...CLOCK_TIME, ...(withZone ? ZONE : {}) })
}

/** Names the day only when the event ends on another one than it starts. */
function formatCalendarEnd(start: string, end: string, timeZone?: string): string {
  const from = new Date(start)
  const to = new Date(end)
  if (!isDate(from) || !isDate(to)) return end
  const dayOf = (date: Date) => formatIn(timeZone, date, { dateStyle: 'short' })
  const day = dayOf(from) === dayOf(to) ? {} : DAY
  return formatIn(timeZone, to, { ...day, ...CLOCK_TIME, ...ZONE })
}

/** A date written as `YYYY-MM-DD`, which is the same day in every time zone. */
function formatCalendarDay(value: string): string {
  const [year, month, day] = value.split('-').map(Number)
  if (!year || !month || !day) return value
  return formatIn(undefined, new Date(year, month - 1, day), { ...DAY, year: 'numeric' })
}
