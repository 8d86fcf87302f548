/*
 * Fills the calendar of the first person with a crowded week, repeated five times from the Sunday
 * of the current UTC week. The WEEK table is the only source: its last column yields the calendars
 * to create, and each row becomes one event per week. Sources are pushed before events, and both
 * sides derive the source id from the calendar name, which is what ties an event to its calendar.
 * Rows without a time become all-day events with plain dates, the others get instants worked out
 * from wall time in the deployment's timezone.
 */
import { DAY, isoTime, MINUTE } from '../clock.ts'
import type { CalendarEvent } from '../data/calendar.ts'
import { DEPLOYMENT_TIMEZONE } from '../data/people.ts'
import { fromWallTime } from '../data/recurrence.ts'
import { stableId } from '../ids.ts'
import type { World } from '../world.ts'

/**
 * Counted from the current week, so the first of them may hold days that have already passed.
 */
const WEEKS = 5

/** Weekday from Sunday, start, minutes and calendar of each event; without a start it lasts so many days. */
const WEEK: readonly (readonly [title: string, on: string, minutes: number, source: string])[] = [
  ['Epiphany', '3', 1, 'Holidays in Portugal'],
  ['Safety test: answer', '6', 1, 'Launch team'],
  ['Fair in Porto', '4', 2, 'Work'],
  ['Quiet Friday', '5', 1, 'Work'],
  ['Long walk by the river', '0 10:00', 180, 'Private'],
  ['Dinner at home', '0 19:00', 120, 'Private'],
  ['Stand-up', '1 09:30', 30, 'Launch team'],
  ['Supplier call: the new plug', '1 10:00', 60, 'Launch team'],
  ['Post', '1 11:30', 10, 'Work'],
  ['Price tiers with Tomás', '1 14:00', 60, 'Work'],
  ['Leaflet, second reading', '1 15:30', 45, 'Work'],
  ['Swimming', '1 18:30', 60, 'Private'],
  ['Stand-up', '2 09:30', 30, 'Launch team'],
  ['Packaging photos', '2 10:30', 60, 'Launch team'],
  ['Lunch with Ines', '2 13:00', 60, 'Private'],
  ['Light test', '2 14:30', 30, 'Launch team'],
  ['Budget for the second quarter', '2 16:00', 60, 'Work'],
  ['Choir', '2 20:00', 90, 'Private'],
  ['Stand-up', '3 09:30', 30, 'Launch team'],
  ['Depot tour', '3 11:00', 90, 'Work'],
  ['Carrier', '3 11:30', 30, 'Work'],
  ['Interview: workshop lead', '3 14:00', 60, 'Work'],
  ['Interview: second round', '3 15:30', 60, 'Work'],
  ['Notes for Jonas', '3 16:00', 30, 'Launch team'],
  ['Night train to Porto', '3 22:30', 240, 'Private'],
  ['Stand-up', '4 09:30', 30, 'Launch team'],
  ['Launch rehearsal', '4 10:00', 120, 'Launch team'],
  ['Samples leave', '4 13:30', 30, 'Launch team'],
  ['Maria', '4 15:00', 30, 'Work'],
  ['Resellers in Spain', '4 16:00', 60, 'Launch team'],
  ['Swimming', '4 18:30', 60, 'Private'],
  ['Stand-up', '5 09:30', 30, 'Launch team'],
  ['Price list sign-off', '5 11:00', 30, 'Work'],
  ['Call from the laboratory', '5 13:00', 60, 'Launch team'],
  ['Resellers in Sweden', '5 15:00', 60, 'Launch team'],
  ['Week in three lines', '5 16:30', 20, 'Work'],
  ['Dinner with Ines and Elin', '5 20:00', 120, 'Private'],
  ['Market with Júlia', '6 11:00', 120, 'Private'],
  ['Bicycle', '6 15:00', 60, 'Private'],
  ['Cinema', '6 21:00', 120, 'Private'],
  ['Call home', '6 18:00', 30, 'Private'],
]

/** A calendar that leaves little room: 41 events in each of five weeks. It is there only when somebody asks for it. */
export function fillCalendar({ clock, data }: Pick<World, 'clock' | 'data'>) {
  const { calendar, people } = data
  const [owner] = people
  // The name 'Launch team' doubles as the mark that the calendar is filled: a second call returns
  // here before it changes anything, and so does a call without people.
  if (!owner || calendar.sources.some(({ name }) => name === 'Launch team')) return
  const names = [...new Set(WEEK.map(([, , , source]) => source))]
  const idOf = (name: string) => stableId(`calendar ${name}`)
  for (const name of names) {
    calendar.sources.push({
      id: idOf(name),
      user_id: owner.id,
      provider: 'google',
      name,
      selected: true,
      stale: false,
      error: null,
      last_synced_at: isoTime(clock.now()),
    })
  }
  // This goes over the sources that were there before, too: whatever the table doesn't name is
  // deselected.
  for (const source of calendar.sources) source.selected = names.includes(source.name)

  // Keeps the time of day, as only the date is used later. On Wednesday 2026-01-07 three days are
  // taken off, which gives 2026-01-04; week 1, day 3 is then ten days on, 2026-01-14.
  const sunday = clock.now() - new Date(clock.now()).getUTCDay() * DAY
  const dateOf = (week: number, day: number) =>
    isoTime(sunday + (week * 7 + day) * DAY).slice(0, 10)
  for (let week = 0; week < WEEKS; week += 1) {
    for (const [title, on, length, source] of WEEK) {
      // '1 09:30' gives day '1' and time '09:30'; '4' gives no time, and that alone makes the
      // event last all day and its length count in days.
      const [day = '', time] = on.split(' ')
      const date = dateOf(week, Number(day))
      const start = fromWallTime(`${date}T${time ?? '00:00'}`, DEPLOYMENT_TIMEZONE)
      // The date belongs in the id because titles such as 'Stand-up' return on other days and in
      // other weeks.
      const event: CalendarEvent = {
        id: stableId(`event ${title} ${date} ${time}`),
        source_id: idOf(source),
        title,
        start_at: isoTime(start),
        end_at: isoTime(start + (time ? length * MINUTE : length * DAY)),
        status: 'active',
        all_day: !time,
        timezone: DEPLOYMENT_TIMEZONE,
        attendees: [],
      }
      // The end date is the day after the last one: the two days from Thursday end on Saturday.
      if (!time) {
        event.start_date = date
        event.end_date = dateOf(week, Number(day) + length)
      }
      // Replaces the timezone and the empty attendees set above, but not the start and end, which
      // stay as computed for the deployment's timezone.
      if (title === 'Packaging photos') Object.assign(event, PHOTOS)
      calendar.events.push(event)
    }
  }
}

const PHOTOS: Partial<CalendarEvent> = {
  timezone: 'Europe/Berlin',
  location: 'Studio 2, Rua do Alecrim 40',
  description:
    'We choose the three pictures for the box.\nAll drafts: https://files.example.com/photos',
  join_url: 'https://meet.northlight.example/photos',
  attendees: [
    { name: 'Maria Lopes', email: 'maria@example.com', response: 'organizer' },
    { name: 'Tomás Reis', email: 'tomas@example.com', response: 'accepted' },
    { name: 'Elin Berg', email: 'elin@example.com', response: 'tentative' },
    { name: 'Ines Duarte', email: 'ines@example.com', response: 'needsAction' },
  ],
}
