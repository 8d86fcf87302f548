import { recordOf } from '@shared/json/records'
import { keyToken } from './keys'

const DEFAULT_HOLD_MS = 150
const LONGEST_HOLD_MS = 500

export interface Hotkey {
  /** Tokens of the keys that have to be down together. */
  chord: readonly string[]
  /** A shorter press is meant for another program. */
  minHoldMs: number
}

export function parseHotkey(value: unknown): Hotkey {
  const { keys, minHoldMs } = recordOf(value)
  const isHold = typeof minHoldMs === 'number' && minHoldMs >= 0
  return {
    chord: Array.isArray(keys) ? keys.map((key) => keyToken(String(key))) : [],
    minHoldMs: isHold ? Math.min(minHoldMs, LONGEST_HOLD_MS) : DEFAULT_HOLD_MS,
  }
}
