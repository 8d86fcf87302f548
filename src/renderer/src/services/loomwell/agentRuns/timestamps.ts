import { isRecord } from '@shared/json/records'

const TIMESTAMP = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(\.\d{1,9})?(Z|[+-]\d{2}:\d{2})$/

const TIMESTAMP_KEYS: ReadonlySet<string> = new Set([
  'created_at',
  'updated_at',
  'completed_at',
  'working_list_cleared_at',
])

export const isTimestamp = (value: unknown): value is string =>
  typeof value === 'string' && TIMESTAMP.test(value) && !Number.isNaN(Date.parse(value))

/**
 * A copy whose timestamps are all written in UTC with milliseconds, so that one moment is one text
 * and events can be compared. Takes checked records only.
 */
export function canonicalizeTimestamps<T>(value: T): T {
  const copy = structuredClone(value)
  rewrite(copy)
  return copy
}

function rewrite(value: unknown): void {
  if (Array.isArray(value)) return value.forEach(rewrite)
  if (!isRecord(value)) return
  for (const [key, member] of Object.entries(value)) {
    if (TIMESTAMP_KEYS.has(key) && typeof member === 'string') {
      value[key] = new Date(member).toISOString()
    } else rewrite(member)
  }
}
