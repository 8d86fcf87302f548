import { localFormat } from './localFormat'

/** "Jan 4, 2027, 10:00 AM", as it is written where the person lives. */
export const dateAndTime = localFormat({
  dateStyle: 'medium',
  timeStyle: 'short',
})

const DAY_AND_TIME = {
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
} as const

/** "Jan 4, 10:00 AM", with the name of the month wherever the person lives. */
export const dayAndTime = localFormat(DAY_AND_TIME)

/** The same with the year. */
export const DAY_YEAR_AND_TIME = { ...DAY_AND_TIME, year: 'numeric' } as const
export const dayYearAndTime = localFormat(DAY_YEAR_AND_TIME)

/** "Jan 4, 2027" */
export const dateOnly = localFormat({ dateStyle: 'medium' })

/** "10:00:25 AM" */
export const timeWithSeconds = localFormat({ timeStyle: 'medium' })
