/*
 * Turns what is said into the microphone into text, one speech at a time. A start makes its speech
 * the current one, then waits for sound and model; the sound feeds the text and a level meter, and
 * live words are read from the text at intervals. Stopping ends the capture before it asks for the
 * final text, while cancelling drops the text. As these steps wait, they check afterwards whether
 * their speech is still the current one.
 */
import type {
  LiveWordsReceipt,
  ShortCaptureStatus,
  SpeechRequestFields,
} from '@shared/speechProtocol'
import { every, type Clock } from '@shared/time/clock'
import type { AudioSource } from '../audio'
import { createLevelMeter } from '../audio/levelMeter'
import { createSteadyCapture, type SteadyCapture } from '../audio/steadyCapture'
import type { VoiceDetector } from '../audio/voiceDetector'
import type { Emit } from '../protocol/serve'
import { messageOf, SpeechError } from '../protocol/speechError'
import type { Utterance } from '../recogniser'
import { createSpokenText, type SpokenText } from './spokenText'

const PARTIAL_MS = 400

/** What one person says to a field, a page or another program. One at a time. */
export interface ShortCapture {
  start(fields: SpeechRequestFields<'start-recording'>): Promise<LiveWordsReceipt | null>
  stop(fields: SpeechRequestFields<'stop-recording'>): Promise<{ text: string }>
  cancel(fields: SpeechRequestFields<'cancel'>): Promise<null>
  setMetering(isOn: boolean): void
  status(): ShortCaptureStatus
}

export interface ShortCaptureDeps {
  audio: AudioSource
  clock: Clock
  emit: Emit
  microphone(): string | null
  /** Rejects when nothing could turn speech into text. */
  ensureModel(): Promise<void>
  begin(): Utterance
  createDetector(): VoiceDetector
  /** A meeting measures the same microphone. */
  isMeasured(): boolean
}

const noLongerActive = () => new SpeechError('This recording is no longer active.', 'not-recording')

interface Speech {
  receipt: LiveWordsReceipt | null
  text: SpokenText
  capture: SteadyCapture
  stopPartials(): void
}

export function createShortCapture(deps: ShortCaptureDeps): ShortCapture {
  const { audio, clock, emit } = deps
  let generation = 0
  let hasMeter = false
  let status: ShortCaptureStatus = 'idle'
  let current: Speech | null = null

  function show(next: ShortCaptureStatus) {
    status = next
    emit('recording-state', { status })
  }

  // An id that is left out fits any speech, but one that is given must equal the receipt's:
  // generation 2 does not end generation 3. A speech without a receipt is reached only by leaving
  // both out.
  const isMeant = (
    { receipt }: Speech,
    { sessionId, captureGeneration }: SpeechRequestFields<'cancel'>,
  ) =>
    (sessionId === undefined || sessionId === receipt?.sessionId) &&
    (captureGeneration === undefined || captureGeneration === receipt?.generation)

  /** Shows the words while they are spoken, each time the model has caught up. */
  function followWords(text: SpokenText, receipt: LiveWordsReceipt): () => void {
    let revision = 0
    let shown = ''
    let isReading = false
    const read = async () => {
      isReading = true
      try {
        const words = await text.partial()
        // Drops words whose speech is no longer current, and repeated ones, so revision rises only
        // with a changed text.
        if (current?.receipt !== receipt || words === shown) return
        shown = words
        revision += 1
        emit('partial', { ...receipt, revision, text: words })
      } catch (error) {
        // One failure ends the live words, but the recording goes on.
        stop()
        emit('partial-error', { ...receipt, message: messageOf(error) })
      } finally {
        isReading = false
      }
    }
    const stop = every(clock, PARTIAL_MS, () => {
      // Reads never overlap: if one runs from 400 to 1400 ms, the ticks at 800 and 1200 are
      // skipped and the next read begins at 1600.
      if (!isReading) void read()
    })
    return stop
  }

  async function endCapture(speech: Speech) {
    speech.stopPartials()
    await speech.capture.stop()
  }

  /** Without its text. */
  async function endSpeech(speech: Speech) {
    await endCapture(speech)
    speech.text.cancel()
    if (current === speech) current = null
  }

  return {
    async start({ partialMode, sessionId }) {
      // Nothing is awaited between this check and setting current, so two starts cannot both pass.
      if (current) throw new SpeechError('The microphone is already in use.', 'busy')
      generation += 1
      const receipt = partialMode && sessionId ? { sessionId, generation } : null
      const text = createSpokenText(deps.begin, deps.createDetector())
      const meter = createLevelMeter(clock, (level) => {
        if ((hasMeter || receipt) && !deps.isMeasured()) emit('audio-level', level)
      })
      const capture = createSteadyCapture({
        audio,
        clock,
        source: () => ({ microphone: deps.microphone() }),
        onPcm(pcm) {
          text.feed(pcm)
          meter.microphone(pcm)
        },
        notes: {
          built: (ms) => `microphone started in ${ms} ms`,
          failed: 'microphone failed',
          lost: 'microphone lost',
        },
      })
      // Does nothing until followWords supplies the real one, so a speech can be ended while it is
      // still starting.
      const speech: Speech = { receipt, text, capture, stopPartials() {} }
      current = speech
      try {
        // Nobody should speak for a minute only to hear that there is no model.
        await Promise.all([capture.start(), deps.ensureModel()])
        // A cancel during the wait has cleared current, and this start must not show a recording
        // then.
        if (current !== speech) throw noLongerActive()
      } catch (error) {
        // Needed also when only the model failed: the microphone may be on, and a steady capture
        // keeps retrying until it is stopped.
        await endSpeech(speech)
        throw error
      }
      if (receipt) speech.stopPartials = followWords(text, receipt)
      show('recording')
      return receipt
    },

    async stop(fields) {
      const speech = current
      if (!speech || status !== 'recording' || !isMeant(speech, fields)) throw noLongerActive()
      show('transcribing')
      try {
        await endCapture(speech)
        const text = await speech.text.end()
        // With delivery set, the text goes only to whoever asked for the stop.
        if (!fields.delivery && current === speech) emit('text', { text })
        return { text }
      } finally {
        // If a cancel came during the transcription, current is no longer this speech and the
        // status is left alone.
        if (current === speech) {
          current = null
          show('idle')
        }
      }
    },

    async cancel(fields) {
      const speech = current
      if (!speech || !isMeant(speech, fields)) return null
      await endSpeech(speech)
      // A newer speech may be current by now, and its status must stand.
      if (!current) show('idle')
      return null
    },

    setMetering(isOn) {
      hasMeter = isOn
    },
    status: () => status,
  }
}
