/*
 * Turns a duration in milliseconds into a compact two-line text and a sentence for speech, both
 * from the same whole seconds, rounded down.
 */
import { counted } from '@shared/text/counted'

export interface ElapsedTime {
  /** Two short lines. */
  shown: string
  spoken: string
}

export function formatElapsed(ms: number): ElapsedTime {
  const total = Math.max(0, Math.floor(ms / 1000))
  const hours = Math.floor(total / 3600)
  const minutes = Math.floor(total / 60) % 60
  const seconds = total % 60
  const words = [counted(minutes, 'minute'), counted(seconds, 'second')]
  // From one hour on, `shown` gives up its seconds; `spoken` keeps all three parts.
  if (hours > 0) words.unshift(counted(hours, 'hour'))
  return {
    shown: hours > 0 ? `${hours}h\n${minutes}m` : `${minutes}m\n${seconds}s`,
    spoken: `Recording elapsed time: ${words.join(', ')}`,
  }
}
