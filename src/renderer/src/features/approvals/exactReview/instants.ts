const INSTANT = /^(\d{4}-\d{2}-\d{2})T\d{2}:\d{2}:\d{2}(?:\.\d+)?(Z|[+-]\d{2}:\d{2})?$/
const MICROSECONDS_IN_UTC = /\.\d{6}Z$/

/** Milliseconds since the epoch; null when the text names no moment. Without a zone it is read as UTC. */
export function readInstant(value: unknown): number | null {
  const [text, day, zone] = (typeof value === 'string' && INSTANT.exec(value)) || []
  if (!text || !day || !isDay(day)) return null
  const instant = Date.parse(zone ? text : `${text}Z`)
  return Number.isNaN(instant) ? null : instant
}

/** Dates like February 30 would be read as a day in March. */
function isDay(day: string): boolean {
  const midnight = new Date(`${day}T00:00:00Z`)
  return !Number.isNaN(midnight.getTime()) && midnight.toISOString().startsWith(day)
}

/** For what must be written to the microsecond, in UTC. */
export const readExactInstant = (value: unknown): number | null =>
  typeof value === 'string' && MICROSECONDS_IN_UTC.test(value) ? readInstant(value) : null

/** The deployment writes some moments without saying that they are in UTC. */
export const readServerTime = (value: unknown): number | null =>
  typeof value === 'string' ? readInstant(value.endsWith('Z') ? value : `${value}Z`) : null
