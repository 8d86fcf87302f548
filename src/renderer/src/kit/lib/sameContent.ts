const PLAIN = [Object.prototype, Array.prototype, null]

/** Whatever else is an object, for instance a Map, hides what it holds. */
const isPlainObject = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null && PLAIN.includes(Object.getPrototypeOf(value))

/**
 * Whether two values of plain data say the same; a member that is undefined counts as absent. Objects of a
 * class are the same only as themselves.
 */
export function hasSameContent(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true
  if (!isPlainObject(one) || !isPlainObject(other) || Array.isArray(one) !== Array.isArray(other))
    return false
  for (const key in one) if (!hasSameContent(one[key], other[key])) return false
  for (const key in other) if (other[key] !== undefined && one[key] === undefined) return false
  return true
}

/** The value from before when the new one says the same, so that nothing is redrawn for it. */
export const orSameAsBefore = <T>(now: T, before: T): T =>
  hasSameContent(now, before) ? before : now
