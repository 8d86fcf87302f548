import { z } from 'zod'
import { DAY, HOUR, MINUTE } from '../clock.ts'

const hour = z.int().min(0).max(23)
const minute = z.int().min(0).max(59)

export const recurrence = z.discriminatedUnion('type', [
  z.strictObject({
    type: z.literal('interval'),
    unit: z.enum(['minutes', 'hours']),
    value: z.int().positive(),
  }),
  z.strictObject({ type: z.literal('daily'), hour, minute }),
  z.strictObject({
    type: z.literal('weekly'),
    /** 0 is Monday. */
    weekdays: z
      .array(z.int().min(0).max(6))
      .min(1)
      .refine((days) => new Set(days).size === days.length, 'A day was named twice'),
    hour,
    minute,
  }),
])
export type Recurrence = z.output<typeof recurrence>

/** To make one takes far longer than to use it. */
const zoneFormats = new Map<string, Intl.DateTimeFormat>()

function formatOf(timeZone: string): Intl.DateTimeFormat {
  const format =
    zoneFormats.get(timeZone) ??
    new Intl.DateTimeFormat('en-GB', { timeZone, dateStyle: 'short', timeStyle: 'medium' })
  zoneFormats.set(timeZone, format)
  return format
}

/** How far a zone's clocks are ahead of UTC at an instant, in ms. */
function zoneOffset(instant: number, timezone: string): number {
  const parts = formatOf(timezone).formatToParts(instant)
  const part = (type: string) => Number(parts.find((each) => each.type === type)?.value)
  const wall = Date.UTC(
    part('year'),
    part('month') - 1,
    part('day'),
    part('hour'),
    part('minute'),
    part('second'),
  )
  return wall - Math.floor(instant / 1000) * 1000
}

/** The instant at which a zone's clocks show a local time such as 2026-05-04T09:30. */
export function fromWallTime(local: string, timezone: string): number {
  const asUtc = Date.parse(`${local}Z`)
  return asUtc - zoneOffset(asUtc - zoneOffset(asUtc, timezone), timezone)
}

/** The first run after an instant, in the wall time of the schedule's own zone. */
export function nextRun(rule: Recurrence, after: number, timezone: string): number {
  if (rule.type === 'interval') {
    return after + rule.value * (rule.unit === 'hours' ? HOUR : MINUTE)
  }
  const pad = (value: number) => String(value).padStart(2, '0')
  const today = new Date(after + zoneOffset(after, timezone))
  for (let days = 0; days <= 7; days += 1) {
    const day = new Date(today.getTime() + days * DAY)
    const weekday = (day.getUTCDay() + 6) % 7
    const date = day.toISOString().slice(0, 10)
    const run = fromWallTime(`${date}T${pad(rule.hour)}:${pad(rule.minute)}`, timezone)
    if (run > after && (rule.type === 'daily' || rule.weekdays.includes(weekday))) return run
  }
  return after + 7 * DAY
}
