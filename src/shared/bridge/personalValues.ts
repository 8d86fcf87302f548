/** A value that pages keep by its key and that tells of somebody's work; null when it is removed. */
export interface PersonalValue {
  key: string
  value: string | null
  /** It is not meant for the next start, nor for other windows. */
  isBrief?: boolean
}
