/*
 * Keeps the loudest chunk of each channel and reports both peaks once 100 ms have passed since the
 * last report. There is no timer: arriving sound prompts a report, so none comes while both
 * channels deliver nothing.
 */
import type { SpeechEvents } from '@shared/speechProtocol'
import type { Clock } from '@shared/time/clock'
import { loudness } from './pcm'

const INTERVAL_MS = 100

/** Tells how loud it is, a few times a second. */
export interface LevelMeter {
  microphone(pcm: Int16Array): void
  system(pcm: Int16Array): void
}

export function createLevelMeter(
  clock: Clock,
  tell: (level: SpeechEvents['audio-level']) => void,
): LevelMeter {
  let level = { rms: 0, systemRms: 0 }
  let micCallbacks = 0
  let toldAt = clock.monotonic()

  function tellInTime() {
    if (clock.monotonic() - toldAt < INTERVAL_MS) return
    toldAt = clock.monotonic()
    // The peaks start again at zero afterwards, but micCallbacks keeps counting.
    tell({ ...level, micCallbacks })
    level = { rms: 0, systemRms: 0 }
  }
  return {
    microphone(pcm) {
      micCallbacks += 1
      level.rms = Math.max(level.rms, loudness(pcm))
      tellInTime()
    },
    system(pcm) {
      level.systemRms = Math.max(level.systemRms, loudness(pcm))
      tellInTime()
    },
  }
}
