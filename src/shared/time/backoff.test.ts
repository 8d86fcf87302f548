import { expect, it } from 'vitest'
import { backoff } from './backoff'

it('doubles up to its ceiling and adds at most the random share', () => {
  const rule = { baseMs: 1000, maxExponent: 4, ceilingMs: 15_000, jitter: 0.2 }
  const waits = [0, 1, 2, 3, 4, 9].map((attempt) => backoff(attempt, rule, () => 0))
  expect(waits).toEqual([1000, 2000, 4000, 8000, 15_000, 15_000])
  expect(backoff(9, rule, () => 0.999)).toBeLessThan(18_000)
})
