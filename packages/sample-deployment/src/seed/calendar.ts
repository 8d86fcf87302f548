/*
 * Fills two calendars around the present moment, so that the sample looks current whenever it
 * starts. Small helpers turn a distance in workdays and a wall time into instants, and `add` turns
 * those into events. The reminder in the inbox is about the first event, which is why the two are
 * made one after the other.
 */
import { DAY, isoTime, MINUTE } from '../clock.ts'
import type { CalendarEvent } from '../data/calendar.ts'
import { DEPLOYMENT_TIMEZONE, type Person } from '../data/people.ts'
import { fromWallTime } from '../data/recurrence.ts'
import { stableId } from '../ids.ts'
import type { World } from '../world.ts'
import { workday } from '../dates.ts'
import type { Team } from './people.ts'

const dateOf = (instant: number) => isoTime(instant).slice(0, 10)
/**
 * Reads the time in the deployment's zone, so that 09:00 stays 09:00 on both sides of a change to
 * summer time.
 */
const clockTime = (date: string, time: string) =>
  fromWallTime(`${date}T${time}`, DEPLOYMENT_TIMEZONE)

/** Two calendars of Maria's: her own, and the one that the team shares. */
export function seedCalendar({ clock, data }: World, team: Team) {
  const now = clock.now()
  const own = stableId('calendar Maria')
  const shared = stableId('calendar Northlight')
  const source = { user_id: team.maria.id, provider: 'google' as const, selected: true }
  const fresh = { stale: false, error: null, last_synced_at: isoTime(now) }
  data.calendar.sources.push(
    { id: own, name: 'Maria Lindqvist', ...source, ...fresh },
    { id: shared, name: 'Northlight', ...source, ...fresh },
  )
  data.connections.push({
    user_id: team.maria.id,
    provider: 'google',
    email: team.maria.email,
    connected_at: isoTime(now - 90 * DAY),
    updated_at: isoTime(now - 90 * DAY),
  })

  // Compares people by identity, so `undecided` has to be the same object as in the list. With
  // Jonas undecided, he is "tentative" and the others are "accepted".
  const guests = (people: readonly Person[], undecided?: Person) =>
    people.map((person) => ({
      name: person.full_name ?? '',
      email: person.email,
      response: person === undecided ? 'tentative' : 'accepted',
    }))
  // The id joins title and date, which keeps the weekly meetings apart; the same title twice on
  // one day would share an id. `more` comes last, so it can replace defaults such as the calendar.
  const add = (title: string, start: number, minutes: number, more: Partial<CalendarEvent> = {}) =>
    data.calendar.events.push({
      id: stableId(`event ${title} ${dateOf(start)}`),
      source_id: own,
      title,
      start_at: isoTime(start),
      end_at: isoTime(start + minutes * MINUTE),
      status: 'active',
      all_day: false,
      timezone: DEPLOYMENT_TIMEZONE,
      attendees: [],
      ...more,
    })
  // Counts with `workday`; a negative number lies in the past.
  const on = (days: number, time: string) => clockTime(dateOf(workday(now, days)), time)
  // `end_date` is the day after `start_date`, so the end itself no longer belongs to the event.
  const allDay = (title: string, days: number) => {
    const [start, end] = [workday(now, days), workday(now, days) + DAY].map(dateOf)
    const dates = { start_date: start, end_date: end }
    add(title, on(days, '00:00'), 24 * 60, { source_id: shared, all_day: true, ...dates })
  }
  const { ines, jonas, maria, tomas } = team
  const call = { join_url: 'https://meet.northlight.example/launch' }

  // One event is always near, so that its reminder can be seen.
  add('Third plug, pull test', now + 12 * MINUTE, 30, {
    location: 'Workshop',
    attendees: guests([ines, maria]),
  })
  // Takes the event that was added last, so no other `add` may come between.
  const near = data.calendar.events.at(-1)
  // The same moment as the start of that event, written as people in the deployment's zone read
  // it.
  const startsAt = new Intl.DateTimeFormat('en-GB', {
    timeStyle: 'short',
    timeZone: DEPLOYMENT_TIMEZONE,
  }).format(now + 12 * MINUTE)
  data.inbox.send(maria, maria, {
    body: `${near?.title} starts at ${startsAt}.`,
    origin: 'calendar',
    origin_ref: { event_id: near?.id, ...call },
  })
  // getUTCDay counts from Sunday as 0. Adding 6 and taking the remainder by 7 gives the days since
  // Monday: Wednesday (3) gives 2, Sunday (0) gives 6.
  const monday = now - ((new Date(now).getUTCDay() + 6) % 7) * DAY
  // This week's Monday and the four after it. The date is found first and 08:50 read on it, so the
  // meeting keeps its local time.
  for (const week of [0, 1, 2, 3, 4]) {
    add('Ten minutes, standing', clockTime(dateOf(monday + week * 7 * DAY), '08:50'), 10, {
      source_id: shared,
      attendees: guests([maria, ines, tomas, jonas]),
      ...call,
    })
  }
  add('Leaflet, last reading', on(-4, '15:00'), 45, { attendees: guests([maria, tomas]) })
  allDay('Twenty new plugs arrive', -1)
  add('Prices with Tomás', on(1, '10:00'), 45, { attendees: guests([maria, tomas]), ...call })
  add('Train to Porto', on(4, '07:09'), 190, { description: 'Seat 42, coach 3.' })
  add('Second print of the box', on(6, '14:00'), 60, {
    location: 'Printer, Rua do Ouro 14',
    description: 'Bring the old box and the lamp. Look at the green by the window first.',
  })
  add('Names: Vinter or Alba?', on(7, '11:00'), 30, {
    attendees: guests([maria, ines, jonas], jonas),
  })
  add('Photographs of the box', on(11, '09:00'), 240, { location: 'Studio' })
  allDay('Answer of the laboratory', 9)
  allDay('Price list goes out', 12)
  allDay('Launch', 21)
}
