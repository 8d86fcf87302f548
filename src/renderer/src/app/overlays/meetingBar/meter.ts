const BARS = 7
const FLOOR_PX = 2
const RANGE_PX = 22
const SILENCE_DB = -65
const LOUD_DB = -25
/** Shares of the way to a new level, for a picture drawn 60 times a second. */
const RISE = 0.6
const FALL = 0.15

export const SILENT_METER: readonly number[] = Array<number>(BARS).fill(FLOOR_PX)

/** How loud a level sounds, from 0 to 1. */
export function loudnessOf(rms: number): number {
  const decibels = 20 * Math.log10(Math.max(rms, 1e-6))
  return Math.min(1, Math.max(0, (decibels - SILENCE_DB) / (LOUD_DB - SILENCE_DB)))
}

/** The loudness to show next, `frames` pictures later: it follows a voice at once and lets go slowly. */
export function follow(shown: number, target: number, frames: number): number {
  const share = 1 - (1 - (target > shown ? RISE : FALL)) ** frames
  const next = shown + share * (target - shown)
  return next < 0.001 ? 0 : next
}

/** The height of each bar in pixels: a ripple runs through them. */
export function barHeights(loudness: number, ms: number): number[] {
  return SILENT_METER.map((floor, place) => {
    const wave =
      0.6 * Math.sin(0.008 * ms - 0.9 * place) + 0.4 * Math.sin(0.0047 * ms + 1.7 * place)
    const weight = 1 - (0.25 + 0.45 * loudness) * (0.5 - 0.5 * wave)
    return floor + Math.round(loudness * RANGE_PX * weight)
  })
}
