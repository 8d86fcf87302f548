import { isRecord } from './records'

/**
 * Checks of untrusted values, put together from small ones. The type of the record follows from its
 * check, so that the two cannot drift apart: `type Run = Checked<typeof isRun>`.
 */
export type Check<T> = (value: unknown) => value is T
export type Checked<C> = C extends Check<infer T> ? T : never

type Shape = Readonly<Record<string, Check<unknown>>>
type Members<S extends Shape> = { [Key in keyof S]: Checked<S[Key]> }
type NoKeys = Record<never, never>

/** For a member that somebody else checks. */
export const anything: Check<unknown> = (_value): _value is unknown => true

export const isNull: Check<null> = (value): value is null => value === null

export const text: Check<string> = (value): value is string => typeof value === 'string'

export const number: Check<number> = (value): value is number => typeof value === 'number'

export const flag: Check<boolean> = (value): value is boolean => typeof value === 'boolean'

/** Length counts UTF-16 code units. */
export const textOfLength =
  (min: number, max = Infinity): Check<string> =>
  (value): value is string =>
    text(value) && value.length >= min && value.length <= max

export const filledText = textOfLength(1)

export const wholeNumber =
  (min = 0, max = Infinity): Check<number> =>
  (value): value is number =>
    number(value) && Number.isInteger(value) && value >= min && value <= max

/** A whole number that arrives as exactly as it was sent. */
export const safeInteger = (min = 0): Check<number> => wholeNumber(min, Number.MAX_SAFE_INTEGER)

export const integer = wholeNumber(-Infinity)

/** Also with a fraction, but not without end. */
export const positiveNumber: Check<number> = (value): value is number =>
  number(value) && value > 0 && value < Infinity

export function oneOf<const T extends string | number | boolean>(values: readonly T[]): Check<T> {
  const known: ReadonlySet<unknown> = new Set(values)
  return (value): value is T => known.has(value)
}

export const nullable =
  <T>(check: Check<T>): Check<T | null> =>
  (value): value is T | null =>
    value === null || check(value)

export const listOf =
  <T>(check: Check<T>, maxLength = Infinity): Check<T[]> =>
  (value): value is T[] =>
    Array.isArray(value) && value.length <= maxLength && value.every(check)

/** Adds a rule that joins several members of an already checked value. */
export const where =
  <T>(check: Check<T>, rule: (value: T) => boolean): Check<T> =>
  (value): value is T =>
    check(value) && rule(value)

/** A text that names a moment. */
export const isTime = where(text, (value) => !Number.isNaN(Date.parse(value)))

/** A record with all the required keys, any of the optional ones, and no other. */
export function exactly<Required extends Shape, Optional extends Shape = NoKeys>(
  required: Required,
  optional?: Optional,
): Check<Members<Required> & Partial<Members<Optional>>> {
  const names = Object.keys(required)
  const checks = new Map(Object.entries({ ...required, ...optional }))
  return (value): value is Members<Required> & Partial<Members<Optional>> =>
    isRecord(value) &&
    names.every((name) => Object.hasOwn(value, name)) &&
    Object.entries(value).every(([name, member]) => checks.get(name)?.(member) === true)
}

/** A record with all the required keys, and nothing unsound under the optional ones; others are let through unread. */
export function having<Required extends Shape>(required: Required): Check<Members<Required>>
export function having<Required extends Shape, Optional extends Shape>(
  required: Required,
  optional: Optional,
): Check<Members<Required> & Partial<Members<Optional>>>
export function having(required: Shape, optional: Shape = {}): Check<Members<Shape>> {
  const checks = Object.entries(required)
  const optionalChecks = Object.entries(optional)
  return (value): value is Members<Shape> =>
    isRecord(value) &&
    checks.every(([name, check]) => Object.hasOwn(value, name) && check(value[name])) &&
    optionalChecks.every(([name, check]) => value[name] === undefined || check(value[name]))
}

/** Reads the record that `exactly` allows out of one that holds more; undefined when there is none. */
export function picking<Required extends Shape, Optional extends Shape = NoKeys>(
  required: Required,
  optional?: Optional,
): (value: unknown) => (Members<Required> & Partial<Members<Optional>>) | undefined {
  const isSound = exactly(required, optional)
  const names = new Set(Object.keys({ ...required, ...optional }))
  return (value) => {
    if (!isRecord(value)) return undefined
    const known = Object.fromEntries(Object.entries(value).filter(([name]) => names.has(name)))
    return isSound(known) ? known : undefined
  }
}

/** Picks the check by a text member of the record, so that each form of a union states only its own keys. */
export function byMember<Forms extends Shape>(
  name: string,
  forms: Forms,
): Check<Checked<Forms[keyof Forms]>> {
  const checks = new Map(Object.entries(forms))
  return (value): value is Checked<Forms[keyof Forms]> => {
    const form = isRecord(value) ? value[name] : undefined
    return text(form) && checks.get(form)?.(value) === true
  }
}
