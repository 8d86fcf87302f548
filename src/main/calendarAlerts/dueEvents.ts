import { MINUTE, type CalendarEvent, type CalendarSnapshot, type CalendarSource } from './calendar'

const LEAD_TIME_MS = 10 * MINUTE
const SOURCE_FRESHNESS_MS = 3 * MINUTE
const SNAPSHOT_AGE_MS = 1.5 * MINUTE

/** The events that begin soon, as far as the snapshot can still be believed. */
export function dueEvents(snapshot: CalendarSnapshot, now: number): CalendarEvent[] {
  if (!isWithin(now - snapshot.at, SNAPSHOT_AGE_MS)) return []
  const usable = new Set(
    snapshot.sources.filter((source) => isUsable(source, now)).map(({ id }) => id),
  )
  return snapshot.events.filter((event) => {
    const wait = startOf(event) - now
    const isSoon = wait > 0 && wait <= LEAD_TIME_MS
    return isSoon && usable.has(event.source_id) && event.status === 'active' && !event.all_day
  })
}

export const startOf = (event: CalendarEvent): number => Date.parse(event.start_at)

/** A calendar that the user follows and that the deployment knows as it is now. */
const isUsable = ({ selected, stale, error, last_synced_at }: CalendarSource, now: number) =>
  selected &&
  !stale &&
  !error &&
  isWithin(now - Date.parse(last_synced_at ?? ''), SOURCE_FRESHNESS_MS)

const isWithin = (age: number, limit: number) => age >= 0 && age <= limit
