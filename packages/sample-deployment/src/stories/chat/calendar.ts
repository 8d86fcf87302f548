/*
 * Answers a message to a calendar agent by changing the stored events and then showing that change
 * as a tool call. A message of the form "move my 3 pm to Friday" shifts an existing event; other
 * text becomes the title of a new one. Both paths look only at the selected sources of the person,
 * and both describe the changed record through the same helper. Where no source or event fits,
 * nothing is written and the agent says so.
 */
import { DAY, HOUR, isoTime } from '../../clock.ts'
import type { CalendarEvent } from '../../data/calendar.ts'
import { DEPLOYMENT_TIMEZONE, type Person } from '../../data/people.ts'
import { newId } from '../../ids.ts'
import type { Activity } from '../agent.ts'
import type { ChatAgent, ChatWorld } from './chatAgent.ts'

/** What a person's calendar agent does: it moves an event, or puts a new one into the calendar. */
export async function planEvent(agent: ChatAgent) {
  const { task, user, world } = agent
  // Takes whole hours only: "move my 3 pm to Friday" gives "3", "pm" and "Friday". The last part
  // accepts any word that ends in "day", so moveEvent has to turn away those that are no weekday.
  const wish = /\bmove my (\d+) ?(am|pm) to (\w+day)\b/i.exec(task)
  if (wish) return moveEvent(agent, wish)
  const title = task.slice(0, 80)
  const booked = bookEvent(world, user, title)
  if (booked) await agent.call(booked)
  await agent.say(
    booked
      ? `**${title}** stands in your calendar for tomorrow at noon.`
      : 'No calendar is connected yet. Connect one in the settings and tell me again.',
  )
}

const sourcesOf = ({ data }: ChatWorld, user: Person) =>
  data.calendar.sources.filter(({ user_id, selected }) => user_id === user.id && selected)

/** Puts an hour at noon tomorrow into a person's first calendar. */
function bookEvent(world: ChatWorld, user: Person, title: string): Activity | null {
  // A person without a selected source gets null, from which planEvent knows that it has to ask
  // for a connection.
  const [source] = sourcesOf(world, user)
  if (!source) return null
  const noon = Math.floor(world.clock.now() / DAY) * DAY + DAY + 12 * HOUR
  const event: CalendarEvent = {
    id: newId(),
    source_id: source.id,
    title,
    start_at: isoTime(noon),
    end_at: isoTime(noon + HOUR),
    status: 'active',
    all_day: false,
    timezone: user.timezone ?? DEPLOYMENT_TIMEZONE,
    attendees: [],
  }
  world.data.calendar.events.push(event)
  return changeOf(event, 'created', source.provider)
}

/**
 * The fixed locale matters, since moveEvent compares the text made here with a wording such as
 * "3:00 pm".
 */
const wordedIn = (timezone: string, options: Intl.DateTimeFormatOptions) => (time: string) =>
  new Intl.DateTimeFormat('en-US', { ...options, timeZone: timezone }).format(new Date(time))

/** Moves the next event that begins at that hour to the next such day. */
async function moveEvent(agent: ChatAgent, [, hour = '', half = '', day = '']: RegExpExecArray) {
  const { user, world } = agent
  const { clock, data } = world
  const timezone = user.timezone ?? DEPLOYMENT_TIMEZONE
  const clockTime = wordedIn(timezone, { hour: 'numeric', minute: '2-digit' })
  const weekday = wordedIn(timezone, { weekday: 'long' })
  const sources = sourcesOf(world, user)
  const wanted = `${hour}:00 ${half}`.toLowerCase()
  // Times are compared as text, which holds while stored times have the format of isoTime.
  // Filtering makes a new array, so the sort leaves the stored order alone. The formatter may put
  // a special narrow space before AM or PM, hence the replacement before the comparison.
  const event = data.calendar.events
    .filter(({ source_id, all_day }) => !all_day && sources.some(({ id }) => id === source_id))
    .filter(({ start_at }) => start_at > isoTime(clock.now()))
    .sort((one, other) => (one.start_at < other.start_at ? -1 : 1))
    .find(({ start_at }) => clockTime(start_at).replace(/\s/g, ' ').toLowerCase() === wanted)
  if (!event) return agent.say(`I find nothing at ${wanted}.`)

  const moved = (days: number, time: string) => isoTime(Date.parse(time) + days * DAY)
  // Counts from the day of the event, not from today, and starts at one: a Monday event told to
  // move to Monday goes seven days on, and to Wednesday two. A word like "someday" fits none of
  // the seven and leaves days undefined.
  const days = [1, 2, 3, 4, 5, 6, 7].find(
    (each) => weekday(moved(each, event.start_at)).toLowerCase() === day.toLowerCase(),
  )
  if (days === undefined) return agent.say(`I know no ${day}.`)
  // Edits the stored event itself. Start and end move by the same number of days, which keeps its
  // length.
  event.start_at = moved(days, event.start_at)
  event.end_at = moved(days, event.end_at)
  const provider = sources.find(({ id }) => id === event.source_id)?.provider ?? 'google'
  await agent.call(changeOf(event, 'updated', provider))
  await agent.say(
    `Done. **${event.title}** is now on ${weekday(event.start_at)}, ${clockTime(event.start_at)}.`,
  )
}

/**
 * Describes an event as it stands now, so callers change the event first. Both pass events with a
 * start and an end, never all-day ones, which is why all_day is fixed here. For a created Google
 * event the tool reads "createGoogleCalendarEvent" and the message begins with "Created".
 */
function changeOf(
  event: CalendarEvent,
  action: 'created' | 'updated',
  provider: 'google' | 'microsoft',
): Activity {
  // Made once, because the activity and the change inside it have to carry the same id.
  const operation_id = newId()
  const verb = action === 'created' ? 'Create' : 'Update'
  return {
    activity: 'tool_call',
    tool: `${verb.toLowerCase()}${provider === 'google' ? 'Google' : 'Microsoft'}CalendarEvent`,
    message: `${verb}d ${event.title}`,
    operation_id,
    calendar_provider: provider,
    calendar_change: {
      event_id: event.id,
      operation_id,
      provider,
      action,
      title: event.title,
      start: event.start_at,
      end: event.end_at,
      timezone: event.timezone,
      all_day: false,
      attendee_count: event.attendees.length,
    },
  }
}
