import type { DictationOverlayState } from '@shared/bridge'

const GAIN = 9
/** Quiet speech already moves the glow a good deal. */
const EXPONENT = 0.42
const RISE = 0.6
const FALL = 0.1
const DECAY = 0.8
const FLOOR = 0.001

/** The next level to show, from 0 to 1: it follows a voice at once and lets go slowly. */
export function nextLevel(level: number, rms: number, state: DictationOverlayState): number {
  if (state !== 'held') return level * DECAY < FLOOR ? 0 : level * DECAY
  const target = Math.min(1, Math.max(0, rms) * GAIN) ** EXPONENT
  return level + (target - level) * (target > level ? RISE : FALL)
}
