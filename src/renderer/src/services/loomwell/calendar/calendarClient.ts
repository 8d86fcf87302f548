/*
 * Reads a person's calendars and events from the deployment, switches single calendars on or off,
 * and asks for a fresh look into them. `sources` follows the cursors itself and returns one joined
 * list, whereas `events` returns a single page and leaves the next cursor to its caller. Answers
 * are checked in two steps: first the envelope, then each row on its own.
 */
import { having, nullable, number, text } from '@shared/json/checks'
import { encodeIdentifier, formQuery } from '@shared/loomwellProtocol'
import { admit, admitRows, InvalidAnswerError } from '../invalidAnswer'
import type { LoomwellTransport } from '../transport'
import {
  type CalendarEvent,
  type CalendarSource,
  isCalendarSource,
  parseCalendarEvent,
} from './calendarRecords'

/**
 * With 200 asked for per page, this allows for about 4000 calendars.
 */
const MAX_SOURCE_PAGES = 20
const SOURCE_PAGE = 200

/** Every connected calendar, and how far the deployment looks into them. */
export interface CalendarCatalog {
  sources: CalendarSource[]
  /** Absent where an older deployment doesn't tell. */
  windowDays?: number
  pastWindowDays?: number
}

export interface CalendarEventPage {
  events: CalendarEvent[]
  nextCursor: string | null
}

const isCursor = nullable(text)
/**
 * Only asks that the rows form a list. They are checked one by one later, apart from the envelope.
 */
const hasSources = having(
  { sources: Array.isArray },
  { next_cursor: isCursor, window_days: nullable(number), past_window_days: nullable(number) },
)
const hasEvents = having({ events: Array.isArray }, { next_cursor: isCursor })

export type CalendarClient = ReturnType<typeof createCalendarClient>

/** The events that the deployment has read from a person's calendars. */
export function createCalendarClient({
  fetchLoomwellJson,
}: Pick<LoomwellTransport, 'fetchLoomwellJson'>) {
  async function readSources(cursor: string | null, signal?: AbortSignal) {
    const query = formQuery({ limit: SOURCE_PAGE, cursor })
    return admit(await fetchLoomwellJson(`/calendar/sources${query}`, { signal }), hasSources)
  }

  return {
    async sources(signal?: AbortSignal): Promise<CalendarCatalog> {
      const sources: CalendarSource[] = []
      // The cursors already asked for, beginning with null for the first page.
      const followed = new Set<string | null>()
      let cursor: string | null = null
      for (let pages = 0; pages < MAX_SOURCE_PAGES; pages += 1) {
        const page = await readSources(cursor, signal)
        sources.push(...admitRows(page.sources, isCalendarSource))
        followed.add(cursor)
        // An empty cursor counts as the end, just as null or a missing one does.
        cursor = page.next_cursor || null
        if (cursor === null) {
          // The windows are taken from the last page; those of earlier pages are not looked at.
          return {
            sources,
            windowDays: page.window_days ?? undefined,
            pastWindowDays: page.past_window_days ?? undefined,
          }
        }
        // A cursor that was followed before would repeat the same pages. The list is refused as a
        // whole, since a partial one would look complete.
        if (followed.has(cursor))
          throw new InvalidAnswerError('Calendar list could not be completed.')
      }
      throw new InvalidAnswerError('Too many calendars to display.')
    },

    /** One page of what lies between two instants. */
    async events(
      window: { start: Date; end: Date; cursor?: string | null },
      signal?: AbortSignal,
    ): Promise<CalendarEventPage> {
      const query = formQuery({
        start: window.start.toISOString(),
        end: window.end.toISOString(),
        cursor: window.cursor || undefined,
      })
      // `flatMap` with an empty list drops a row that `parseCalendarEvent` gives up on, so one bad
      // event does not cost the page.
      const page = admit(await fetchLoomwellJson(`/calendar/events${query}`, { signal }), hasEvents)
      return {
        events: page.events.flatMap((row) => parseCalendarEvent(row) ?? []),
        nextCursor: page.next_cursor || null,
      }
    },

    /** Whether the events of a calendar are shown. */
    async select(sourceId: string, selected: boolean, signal?: AbortSignal): Promise<void> {
      const path = `/calendar/sources/${encodeIdentifier(sourceId, encodeURIComponent)}`
      await fetchLoomwellJson(path, { method: 'PATCH', jsonBody: { selected }, signal })
    },

    /** Has the deployment look into the calendars now. */
    async refresh(signal?: AbortSignal): Promise<void> {
      await fetchLoomwellJson('/calendar/refresh', { method: 'POST', signal })
    },
  }
}
