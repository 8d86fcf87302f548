import { isRecord, type JsonRecord } from '@shared/json/records'
import { trimmedText } from './values'

/** The records of a stored list. Anything else keeps its place as an empty record, which no reader takes up. */
export const storedRecords = (value: unknown): readonly JsonRecord[] =>
  Array.isArray(value) ? value.map((entry: unknown) => (isRecord(entry) ? entry : {})) : []

/** A stored text; absent when it is empty. */
export const storedText = (value: unknown): string | undefined => trimmedText(value) || undefined

export const storedActivityType = (activity: JsonRecord): string =>
  trimmedText(activity.type) || trimmedText(activity.activity)

/** Lists that hold nothing are left out of a message. */
export const filledList = <T>(list: readonly T[]): readonly T[] | undefined =>
  list.length > 0 ? list : undefined
