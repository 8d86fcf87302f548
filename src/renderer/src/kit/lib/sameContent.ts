/** The value from before when the new one says the same, so that nothing is redrawn for it. */
export const orSameAsBefore = <T>(now: T, before: T): T =>
  JSON.stringify(now) === JSON.stringify(before) ? before : now
