/** A wait that doubles with every failed attempt, up to a ceiling. */
export interface BackoffRule {
  baseMs: number
  /** The wait stops doubling at this attempt. */
  maxExponent: number
  ceilingMs: number
  /** The share of the wait that is added at random, from 0 to 1. */
  jitter?: number
}

export function backoff(
  attempt: number,
  rule: BackoffRule,
  random: () => number = Math.random,
): number {
  const wait = Math.min(rule.ceilingMs, rule.baseMs * 2 ** Math.min(attempt, rule.maxExponent))
  return Math.floor(wait + random() * wait * (rule.jitter ?? 0))
}
