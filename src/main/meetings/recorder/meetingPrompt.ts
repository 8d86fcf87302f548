import type { SpeechEvents } from '@shared/speechProtocol'
import type { Clock } from '@shared/time/clock'
import type { SpeechEngine } from '../../speech'
import type { MeetingBar } from '../meetingBar'

/** A meeting is over when no program has used the microphone, and nobody else was heard, for this long. */
const RECORDING_GRACE_MS = 20_000
/** Softer than this nobody speaks. */
const LEAST_VOICE = 0.005
const PROMPT_GRACE_MS = 30_000
/** Our own capture causes signals at its start and end that mean no meeting. */
const OWN_NOISE_MS = 800
const DICTATION_NOISE_MS = 1500

export interface MeetingPromptDeps {
  clock: Clock
  bar: Pick<MeetingBar, 'show'>
  engine: Pick<SpeechEngine, 'sendRequest' | 'onEngineEnded'>
  isDictating(): boolean
  /** Nothing is recorded, or about to be. */
  isFree(): boolean
}

/** Notices that another program uses the microphone, and asks whether to record the meeting. */
export interface MeetingPrompt {
  hear(signal: SpeechEvents['meeting-signal']): void
  isAsking(): boolean
  /** Ends the question and `followMeeting`. Returns whether there was a question. */
  settle(): boolean
  /** Calls `onEnded` when the meeting is over, unless `settle` was called before. */
  followMeeting(onEnded: () => void): void
  /** How loud the other side is. */
  hearOthers(loudness: number): void
  ignoreOwnNoise(): void
  ignoreDictation(): void
}

export function createMeetingPrompt(deps: MeetingPromptDeps): MeetingPrompt {
  const { clock, bar, engine } = deps
  /** The programs that use the microphone now. */
  const users = new Set<string>()
  let isAsking = false
  let deafUntil = -Infinity
  let othersHeardAt = -Infinity
  let onMeetingEnded: (() => void) | null = null
  let cancelTimer = () => {}

  engine.onEngineEnded(() => users.clear())

  function settle() {
    const wasAsking = isAsking
    isAsking = false
    onMeetingEnded = null
    cancelTimer()
    return wasAsking
  }

  const ignoreFor = (ms: number) => {
    deafUntil = Math.max(deafUntil, clock.monotonic() + ms)
  }

  /** Some programs let go of the microphone when their person is muted. */
  function endWhenSilent(afterMs: number) {
    cancelTimer()
    cancelTimer = clock.after(afterMs, () => {
      const left = othersHeardAt + RECORDING_GRACE_MS - clock.monotonic()
      if (onMeetingEnded && left > 0) return endWhenSilent(left)
      onMeetingEnded?.()
      if (settle()) bar.show({ mode: 'hidden' })
    })
  }

  return {
    hear({ kind, app }) {
      const isActive = kind === 'mic-active'
      if (isActive) users.add(app)
      else users.delete(app)
      if (clock.monotonic() < deafUntil) return
      if (isActive) {
        cancelTimer()
        engine
          .sendRequest('preload-meeting')
          .catch((error) => console.warn('[meetingRecorder] the model is not ready', error))
        if (isAsking || !deps.isFree() || deps.isDictating()) return
        isAsking = true
        bar.show({ mode: 'prompt', app })
      } else if (users.size === 0 && (isAsking || onMeetingEnded)) {
        endWhenSilent(isAsking ? PROMPT_GRACE_MS : RECORDING_GRACE_MS)
      }
    },
    isAsking: () => isAsking,
    settle,
    followMeeting(onEnded) {
      onMeetingEnded = onEnded
    },
    hearOthers(loudness) {
      if (loudness > LEAST_VOICE) othersHeardAt = clock.monotonic()
    },
    ignoreOwnNoise: () => ignoreFor(OWN_NOISE_MS),
    ignoreDictation: () => ignoreFor(DICTATION_NOISE_MS),
  }
}
