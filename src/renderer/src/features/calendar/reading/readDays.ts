import type { CalendarClient } from '@renderer/services/loomwell/calendar/calendarClient'
import type { CalendarEvent } from '@renderer/services/loomwell/calendar/calendarRecords'
import { type DayRange, endOf } from '../dates/localDates'

/** What the deployment knows of some days. */
export interface ReadDays {
  start: number
  end: number
  events: CalendarEvent[]
  /** There are further pages. */
  hasMore: boolean
}

const instantsOf = (range: DayRange) => ({ start: Number(range.start), end: Number(endOf(range)) })

export function isOf(read: ReadDays | null, range: DayRange): boolean {
  const { start, end } = instantsOf(range)
  return read?.start === start && read.end === end
}

/** Reads the events of some days, at most so many pages of them. */
export async function readDays(
  client: Pick<CalendarClient, 'events'>,
  range: DayRange,
  pages: number,
  signal: AbortSignal,
): Promise<ReadDays> {
  const { start, end } = instantsOf(range)
  const window = { start: new Date(start), end: new Date(end) }
  // An event may move from one page to the next while they are read.
  const events = new Map<string, CalendarEvent>()
  let cursor: string | null = null
  for (let read = 0; read === 0 || (cursor && read < pages); read += 1) {
    const page = await client.events({ ...window, cursor }, signal)
    for (const event of page.events) events.set(event.id, event)
    cursor = page.nextCursor
  }
  return { start, end, events: [...events.values()], hasMore: cursor !== null }
}

/**
 * The newer answer holds for its days, unless there are further pages of it. For all others there is what was
 * known before.
 */
export function joinDays(newer: ReadDays | null, older: readonly ReadDays[]): CalendarEvent[] {
  const known = new Map(older.flatMap(({ events }) => events).map((event) => [event.id, event]))
  if (!newer) return [...known.values()]
  for (const event of newer.events) known.delete(event.id)
  const others = [...known.values()].filter(
    ({ start, end }) => newer.hasMore || start >= newer.end || end <= newer.start,
  )
  return [...newer.events, ...others]
}
