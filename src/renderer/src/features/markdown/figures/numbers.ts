const LEADING_NUMBER = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?/i

/** The number that a value begins with: "12 %" is 12, and "1,200" is no 1. */
export function parseNumber(value: string | undefined): number | undefined {
  const digits = value?.trim().replace(/(?<=\d),(?=\d{3}(?!\d))/g, '') ?? ''
  const number = Number(LEADING_NUMBER.exec(digits)?.[0] ?? NaN)
  return Number.isFinite(number) ? number : undefined
}

/** For computed numbers; an author's own are shown as they were written. */
export const formatNumber = (number: number): string =>
  Number.isInteger(number) ? String(number) : String(Number(number.toFixed(2)))

export function formatDelta(delta: number): string {
  const size = formatNumber(Math.abs(delta))
  if (size === '0') return size
  return (delta > 0 ? '+' : '−') + size
}

export const percentageOf = (value: number, maximum: number): number =>
  maximum > 0 ? (Math.min(Math.max(value, 0), maximum) / maximum) * 100 : 0

export const sum = (numbers: readonly number[]): number =>
  numbers.reduce((total, number) => total + number, 0)
