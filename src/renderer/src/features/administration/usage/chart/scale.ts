const QUARTERS = [4, 3, 2, 1, 0]

/** The marks of an axis from its top to 0: quarters of 1, 2 or 5 times a power of ten. */
export function marksFor(peak: number): number[] {
  const magnitude = 10 ** Math.floor(Math.log10(Math.max(peak, 1) / 4))
  const step = [1, 2, 5, 10].find((factor) => factor * magnitude * 4 >= peak) ?? 10
  return QUARTERS.map((quarter) => quarter * Math.max(1, step * magnitude))
}
