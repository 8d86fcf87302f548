import { isRecord } from '@shared/json/records'
import type { Clock } from '@shared/time/clock'

/** How long the deployment may take for its first word. No shorter silence says anything later, either. */
const SILENCE_LIMIT_MS = 30_000
/** A connection is given up when so many heartbeats stay away. */
const MISSED_BEATS = 3

/**
 * Tells when a connection is dead: a network that is gone closes nothing, and a proxy may open one that leads nowhere.
 * Whether a deployment has heartbeats, and how often, is its own affair: once they have been heard, their absence counts.
 */
export function watchSilence(clock: Clock, giveUp: () => void) {
  let stop = () => {}
  let lastBeatAt: number | null = null
  let longestPauseMs = 0

  const expectWithin = (ms: number) => {
    stop()
    stop = clock.after(ms, giveUp)
  }
  function noteBeat() {
    const now = clock.monotonic()
    if (lastBeatAt !== null) longestPauseMs = Math.max(longestPauseMs, now - lastBeatAt)
    lastBeatAt = now
  }

  return {
    /** A connection is being made, or has just been. */
    begin() {
      // The pause before a new connection is none between heartbeats.
      lastBeatAt = null
      expectWithin(SILENCE_LIMIT_MS)
    },
    heard(message: unknown) {
      stop()
      if (isRecord(message) && message.type === 'heartbeat') noteBeat()
      if (longestPauseMs > 0)
        expectWithin(Math.max(SILENCE_LIMIT_MS, MISSED_BEATS * longestPauseMs))
    },
    end: () => stop(),
  }
}
