import { z } from 'zod'

/** Query values come as text. */
export const flag = z.literal('true').transform(() => true)
export const wholeNumber = z.string().regex(/^\d+$/, 'Expected a whole number').transform(Number)
export const positiveNumber = wholeNumber.refine((value) => value > 0, 'Expected a number above 0')

/** The name of a time zone whose clocks this machine knows. */
export const timezone = z.string().refine((name) => {
  try {
    new Intl.DateTimeFormat('en', { timeZone: name })
    return true
  } catch {
    return false
  }
}, 'Unknown time zone')
