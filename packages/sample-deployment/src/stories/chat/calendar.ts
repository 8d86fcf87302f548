import { DAY, HOUR, isoTime } from '../../clock.ts'
import { DEPLOYMENT_TIMEZONE, type Person } from '../../data/people.ts'
import { newId } from '../../ids.ts'
import type { Activity } from '../agent.ts'
import type { ChatWorld } from './chatAgent.ts'

/** Puts an hour at noon tomorrow into a person's first calendar. */
export function bookEvent(
  { clock, data }: ChatWorld,
  user: Person,
  title: string,
): Activity | null {
  const { events, sources } = data.calendar
  const source = sources.find(({ user_id, selected }) => user_id === user.id && selected)
  if (!source) return null
  const noon = Math.floor(clock.now() / DAY) * DAY + DAY + 12 * HOUR
  const timezone = user.timezone ?? DEPLOYMENT_TIMEZONE
  const event = {
    id: newId(),
    source_id: source.id,
    title,
    start_at: isoTime(noon),
    end_at: isoTime(noon + HOUR),
    status: 'active' as const,
    all_day: false,
    timezone,
    attendees: [],
  }
  events.push(event)
  const operation_id = newId()
  return {
    activity: 'tool_call',
    tool:
      source.provider === 'google' ? 'createGoogleCalendarEvent' : 'createMicrosoftCalendarEvent',
    message: `Created ${title}`,
    operation_id,
    calendar_provider: source.provider,
    calendar_change: {
      event_id: event.id,
      operation_id,
      provider: source.provider,
      action: 'created',
      title,
      start: event.start_at,
      end: event.end_at,
      timezone,
      all_day: false,
      attendee_count: 0,
    },
  }
}
