import { localFormat } from './localFormat'

/** "Jan 4, 2027, 10:00 AM", as it is written where the person lives. */
export const dateAndTime = localFormat({
  dateStyle: 'medium',
  timeStyle: 'short',
})

/** "Jan 4, 2027" */
export const dateOnly = localFormat({ dateStyle: 'medium' })

/** "10:00:25 AM" */
export const timeWithSeconds = localFormat({ timeStyle: 'medium' })
