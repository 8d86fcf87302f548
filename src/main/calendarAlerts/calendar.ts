/*
 * Fetches a user's calendars and their events for the next 24 hours and checks each row before
 * use. takeSnapshot reads the two lists one after the other through pages, which follows the
 * cursors. One bad page or row rejects the whole snapshot, so callers get everything or an error.
 */
import { type Check, type Checked, flag, having, isTime, nullable, text } from '@shared/json/checks'
import { recordOf } from '@shared/json/records'
import { formQuery } from '@shared/loomwellProtocol'

export const MINUTE = 60_000

const PAGE_SIZE = 200
/**
 * Allows 20 × 200 = 4,000 rows for a list. If the twentieth page still names another one, the
 * snapshot fails instead of being cut short.
 */
const MAX_PAGES = 20
const HORIZON_MS = 1440 * MINUTE

const isSource = having({
  id: text,
  selected: flag,
  stale: flag,
  error: nullable(text),
  last_synced_at: nullable(text),
})
export type CalendarSource = Checked<typeof isSource>

const isEvent = having({
  id: text,
  source_id: text,
  title: text,
  start_at: isTime,
  status: text,
  all_day: flag,
})
export type CalendarEvent = Checked<typeof isEvent>

/** A user's calendars and the events of the next day, as they were at one moment. */
export interface CalendarSnapshot {
  /**
   * The time when fetching began, not when it ended, so a slow answer is already older when it
   * arrives.
   */
  at: number
  sources: readonly CalendarSource[]
  events: readonly CalendarEvent[]
}

type Request = (path: string) => Promise<unknown>

/** Rejects when any part of the answer is missing or unsound: half a calendar would hide events. */
export async function takeSnapshot(request: Request, now: number): Promise<CalendarSnapshot> {
  const [start, end] = [now, now + HORIZON_MS].map((time) => new Date(time).toISOString())
  const sourcesPath = `/calendar/cached-sources${formQuery({ limit: PAGE_SIZE })}`
  const eventsPath = `/calendar/events${formQuery({ start, end, limit: PAGE_SIZE })}`
  const sources = await pages(request, sourcesPath, 'sources', isSource)
  return { at: now, sources, events: await pages(request, eventsPath, 'events', isEvent) }
}

/** All rows of a list that comes in pages. */
async function pages<T>(
  request: Request,
  path: string,
  key: 'sources' | 'events',
  isRow: Check<T>,
): Promise<T[]> {
  const rows: T[] = []
  const cursors = new Set<string>()
  let pagePath = path
  while (cursors.size < MAX_PAGES) {
    const answer = await request(pagePath)
    const { [key]: list, next_cursor: cursor } = recordOf(answer)
    if (!Array.isArray(list) || !nullable(text)(cursor)) throw new Error('Incomplete calendar page')
    if (!list.every(isRow)) throw new Error(`Invalid calendar ${key}`)
    rows.push(...list)
    if (!cursor) return rows
    // A cursor seen before would lead through the same pages again.
    if (cursors.has(cursor)) throw new Error('Repeated calendar cursor')
    cursors.add(cursor)
    // Built from the first path, so that cursors do not pile up; that path already has a query,
    // hence the "&".
    pagePath = `${path}&cursor=${encodeURIComponent(cursor)}`
  }
  throw new Error('Incomplete calendar snapshot')
}
