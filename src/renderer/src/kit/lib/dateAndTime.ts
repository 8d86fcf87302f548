/** "Jan 4, 2027, 10:00 AM", as it is written where the person lives. */
export const dateAndTime = new Intl.DateTimeFormat(undefined, {
  dateStyle: 'medium',
  timeStyle: 'short',
})

/** "Jan 4, 2027" */
export const dateOnly = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium' })

/** "10:00:25 AM" */
export const timeWithSeconds = new Intl.DateTimeFormat(undefined, { timeStyle: 'medium' })
