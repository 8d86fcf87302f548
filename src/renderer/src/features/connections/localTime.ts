import { dateAndTime } from '@renderer/kit/lib/dateAndTime'

/** An ISO 8601 time as it is written where the person lives. */
export function localTime(iso: string | null | undefined): string {
  const time = new Date(iso ?? NaN)
  return Number.isNaN(time.getTime()) ? 'Unknown' : dateAndTime.format(time)
}
