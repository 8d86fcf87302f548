import { isRecord, type JsonRecord, recordOf } from '@shared/json/records'
import { trimmedText } from './values'

/** The records of a stored list. Anything else keeps its place as an empty record, which no reader takes up. */
export function storedRecords(value: unknown): readonly JsonRecord[] {
  if (!Array.isArray(value)) return []
  return value.every(isRecord) ? value : value.map(recordOf)
}

/** A stored text; absent when it is empty. */
export const storedText = (value: unknown): string | undefined => trimmedText(value) || undefined

export const storedActivityType = (activity: JsonRecord): string =>
  trimmedText(activity.type) || trimmedText(activity.activity)

export function activitiesByType(activities: unknown): ReadonlyMap<string, readonly JsonRecord[]> {
  const byType = new Map<string, JsonRecord[]>()
  for (const activity of storedRecords(activities)) {
    const type = storedActivityType(activity)
    const others = byType.get(type)
    if (others) others.push(activity)
    else byType.set(type, [activity])
  }
  return byType
}

/** Lists that hold nothing are left out of a message. */
export const filledList = <T>(list: readonly T[]): readonly T[] | undefined =>
  list.length > 0 ? list : undefined
