import { Fragment, type ReactNode } from 'react'
import type { CalendarChange } from '../activities/liveActivity'
import { formatCalendarDay, formatCalendarEnd, formatCalendarTime } from './calendarTimes'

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
    count && `${count} attendee${count === 1 ? '' : 's'}`,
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
