import { backoff } from '@shared/time/backoff'
import type { Clock } from '@shared/time/clock'
import type { Startable } from '@shared/startable'
import type { SpeechEngine } from '../speech'

const ENGINE_RETRY = { baseMs: 5000, maxExponent: 6, ceilingMs: 300_000 }
/** An engine that lived so long was not ended by the detection. */
const STEADY_MS = 300_000

export interface DetectionDeps {
  engine: Pick<SpeechEngine, 'sendRequest' | 'onEngineEnded'>
  clock: Clock
  isWanted(): boolean
}

/** Has the engine tell of meetings for as long as the person wants it, also after a crash. */
export interface MeetingDetection extends Startable {
  /** To be called when the person's wish has changed. */
  update(): void
}

export function createDetection({ engine, clock, isWanted }: DetectionDeps): MeetingDetection {
  let isRunning = false
  let failures = 0
  let askedAt = -Infinity
  let cancelRetry = () => {}

  function ask() {
    cancelRetry()
    askedAt = clock.monotonic()
    engine.sendRequest('set-meeting-detection', { enabled: isWanted() }).catch((error) => {
      console.warn('[meetingRecorder] meetings are not detected', error)
      retry()
    })
  }

  function retry() {
    cancelRetry()
    if (!isRunning || !isWanted()) return
    if (clock.monotonic() - askedAt > STEADY_MS) failures = 0
    cancelRetry = clock.after(backoff(failures, ENGINE_RETRY), ask)
    failures += 1
  }

  engine.onEngineEnded(retry)
  return {
    start() {
      isRunning = true
      // An engine that was never told detects nothing by itself.
      if (isWanted()) ask()
      return () => {
        isRunning = false
        cancelRetry()
      }
    },
    update() {
      if (isRunning) ask()
    },
  }
}
