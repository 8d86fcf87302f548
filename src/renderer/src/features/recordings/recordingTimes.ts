/*
 * Words the start and the length of a recording for people.
 */
import { dayYearAndTime } from '@renderer/kit/lib/dateAndTime'

/** "Jan 4, 2027, 10:00 AM" */
export function formatRecordingTimestamp(startedAt: string): string {
  const time = Date.parse(startedAt)
  // A start that cannot be parsed is shown as the present time, because formatting NaN would
  // throw.
  return dayYearAndTime.format(Number.isNaN(time) ? Date.now() : time)
}

/** "42 sec", "12 min", "1 hr 05 min" */
export function formatRecordingDuration(ms: number | undefined): string {
  if (ms === undefined || !Number.isFinite(ms) || ms < 0) return '—'
  const seconds = Math.round(ms / 1000)
  if (seconds < 60) return `${seconds} sec`
  // Rounded before hours are split off: 3570 s are 59.5 min, thus 60, and read "1 hr 00 min".
  const minutes = Math.round(seconds / 60)
  if (minutes < 60) return `${minutes} min`
  return `${Math.floor(minutes / 60)} hr ${String(minutes % 60).padStart(2, '0')} min`
}
