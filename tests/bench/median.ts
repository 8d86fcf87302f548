const ROUNDS = 5

/** The value below which a share of them lies. */
function quantile(values: readonly number[], share: number): number {
  const sorted = values.toSorted((one, other) => one - other)
  return sorted[Math.floor(sorted.length * share)] ?? NaN
}

export const median = (values: readonly number[]): number => quantile(values, 1 / 2)

/** How far the middle half of them reaches: what one more of them can be expected to be. */
export const middleHalf = (values: readonly number[]): Spread => [
  quantile(values, 1 / 4),
  quantile(values, 3 / 4),
]

export type Spread = readonly [from: number, to: number]

/** The median of the calmest of several rounds: whatever else runs on the machine only adds. */
export async function calmestMedian(measure: () => Promise<number[]>): Promise<number> {
  const medians: number[] = []
  while (medians.length < ROUNDS) medians.push(median(await measure()))
  return Math.min(...medians)
}
