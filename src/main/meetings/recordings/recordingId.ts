import { randomBytes } from 'node:crypto'

const RECORDING_ID = /^\d{8}-\d{6}-[0-9a-f]{6}$/

export const isRecordingId = (value: unknown): value is string =>
  typeof value === 'string' && RECORDING_ID.test(value)

/** An id names a folder, so an id from a page is checked first. */
export function requireRecordingId(value: unknown): string {
  if (isRecordingId(value)) return value
  throw new Error(`Invalid recording id: "${String(value)}".`)
}

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** Ids sort like the recordings' beginnings. */
export function createRecordingId(startedAt: Date): string {
  const { date, time } = localParts(startedAt)
  return `${date.join('')}-${time.join('')}-${randomBytes(3).toString('hex')}`
}

/** Local time with its offset from UTC. */
export function toIsoWithOffset(moment: Date): string {
  const { date, time } = localParts(moment)
  const offset = -moment.getTimezoneOffset()
  const [hours, minutes] = [Math.floor(Math.abs(offset) / 60), Math.abs(offset) % 60].map(twoDigits)
  return `${date.join('-')}T${time.join(':')}${offset < 0 ? '-' : '+'}${hours}:${minutes}`
}

function localParts(moment: Date) {
  return {
    date: [
      String(moment.getFullYear()).padStart(4, '0'),
      twoDigits(moment.getMonth() + 1),
      twoDigits(moment.getDate()),
    ],
    time: [moment.getHours(), moment.getMinutes(), moment.getSeconds()].map(twoDigits),
  }
}
