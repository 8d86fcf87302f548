import { DAY, HOUR, isoTime, MINUTE } from '../clock.ts'
import type { CalendarEvent } from '../data/calendar.ts'
import { DEPLOYMENT_TIMEZONE, type Person } from '../data/people.ts'
import { stableId } from '../ids.ts'
import type { World } from '../world.ts'
import { workday } from './dates.ts'
import type { Team } from './people.ts'

export function seedCalendar({ clock, data }: World, team: Team) {
  const now = clock.now()
  const midnight = Math.floor(now / DAY) * DAY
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

  const guests = (...people: Person[]) =>
    people.map(({ email, full_name }) => ({ name: full_name ?? '', email, response: 'accepted' }))
  const add = (title: string, start: number, minutes: number, more: Partial<CalendarEvent> = {}) =>
    data.calendar.events.push({
      id: stableId(`event ${title} ${start - midnight}`),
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
  const on = (days: number, hour: number) =>
    Math.floor(workday(midnight, days) / DAY) * DAY + hour * HOUR
  const allDay = (title: string, days: number) => {
    const start = on(days, 0)
    add(title, start, 24 * 60, {
      source_id: shared,
      all_day: true,
      start_date: isoTime(start).slice(0, 10),
      end_date: isoTime(start + DAY).slice(0, 10),
    })
  }
  const { ines, jonas, maria, tomas } = team
  const call = { join_url: 'https://meet.northlight.example/launch' }

  // One event is always near, so that its reminder can be seen.
  add('Third plug, pull test', now + 12 * MINUTE, 30, {
    location: 'Workshop',
    attendees: guests(ines, maria),
  })
  for (const week of [0, 1, 2, 3]) {
    add('Ten minutes, standing', on(week * 7 + 1, 8.5), 10, {
      source_id: shared,
      attendees: guests(maria, ines, tomas, jonas),
      ...call,
    })
  }
  add('Prices with Tomás', on(1, 10), 45, { attendees: guests(maria, tomas), ...call })
  add('Second print of the box', on(6, 14), 60, {
    location: 'Printer, Rua do Ouro 14',
    description: 'Bring the old box and the lamp. Look at the green by the window first.',
  })
  add('Names: Vinter or Alba?', on(7, 11), 30, { attendees: guests(maria, ines, jonas) })
  add('Photographs of the box', on(11, 9), 240, { location: 'Studio' })
  add('Train to Porto', on(4, 7), 190, { description: 'Seat 42, coach 3.' })
  allDay('Answer of the laboratory', 9)
  allDay('Price list goes out', 12)
  allDay('Launch', 21)
}
