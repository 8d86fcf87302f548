import { HOUR, MINUTE } from '../clock.ts'

const UNITS: Record<string, number> = { minutes: MINUTE, hours: HOUR }

/** `90 minutes` or `3 hours`, in ms; nothing is no time. */
export function durationOf(text: string): number {
  const [count, unit = ''] = text.split(' ')
  return Number(count) * (UNITS[unit] ?? 0)
}

/** Splits a text into the `name: value` lines at its top and what stands below the first blank line. */
export function headerOf(text: string): { header: Record<string, string>; text: string } {
  const end = text.indexOf('\n\n')
  const lines = text.slice(0, end).split('\n')
  const header = Object.fromEntries(lines.map((line) => line.split(/: (.*)/, 2)))
  return { header, text: text.slice(end).trim() }
}
