const ROUNDS = 5

export function median(values: readonly number[]): number {
  const sorted = values.toSorted((one, other) => one - other)
  return sorted[Math.floor(sorted.length / 2)] ?? NaN
}

/** The median of the calmest of several rounds: whatever else runs on the machine only adds. */
export async function calmestMedian(measure: () => Promise<number[]>): Promise<number> {
  const medians: number[] = []
  while (medians.length < ROUNDS) medians.push(median(await measure()))
  return Math.min(...medians)
}
