/**
 * The date and time that the clocks of a zone show at an instant, as a date-time field holds them:
 * "2026-07-07T09:00". Empty for an instant that cannot be read; by UTC in a zone that nobody knows.
 */
export function formatDateTimeLocalInTimeZone(instant: string, timeZone: string): string {
  const date = new Date(instant)
  if (Number.isNaN(date.getTime())) return ''
  const format = clockOf(timeZone)
  if (!format) return instant.slice(0, 16)
  const parts = Object.fromEntries(
    format.formatToParts(date).map(({ type, value }) => [type, value]),
  )
  return `${parts.year}-${parts.month}-${parts.day}T${parts.hour}:${parts.minute}`
}

function clockOf(timeZone: string): Intl.DateTimeFormat | null {
  try {
    return new Intl.DateTimeFormat('en-US-u-nu-latn', {
      // An empty name would be the zone of this device.
      timeZone: timeZone || 'none',
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
      hour: '2-digit',
      minute: '2-digit',
      hourCycle: 'h23',
    })
  } catch {
    return null
  }
}

/**
 * The instant at which the clocks of a zone show a local date and time. The zone's offset is looked up
 * once, so that the hours around a change of the clocks may be off by that change.
 */
export function localInputValueToUtcIso(local: string, timeZone: string): string {
  const asUtc = parseAsUtc(local)
  const shown = parseAsUtc(formatDateTimeLocalInTimeZone(new Date(asUtc).toISOString(), timeZone))
  return new Date(asUtc - (shown - asUtc)).toISOString()
}

/**
 * The same, right also near a change of the clocks. Of a time that they skip it is the one an hour later, as
 * calendars have it.
 */
export function instantOfLocalTime(local: string, timeZone: string): string {
  const guess = Date.parse(localInputValueToUtcIso(local, timeZone))
  const shownAt = (instant: number) =>
    parseAsUtc(formatDateTimeLocalInTimeZone(new Date(instant).toISOString(), timeZone))
  const corrected = guess + parseAsUtc(local) - shownAt(guess)
  const isSkipped = shownAt(corrected) !== parseAsUtc(local)
  return new Date(isSkipped ? Math.max(guess, corrected) : corrected).toISOString()
}

function parseAsUtc(local: string): number {
  const [date = '', time = '00:00'] = local.split('T')
  const [year = NaN, month = NaN, day = NaN] = date.split('-').map(Number)
  const [hour = NaN, minute = NaN] = time.split(':').map(Number)
  return Date.UTC(year, month - 1, day, hour, minute)
}
