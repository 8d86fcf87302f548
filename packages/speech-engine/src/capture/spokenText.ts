import { SAMPLES_PER_MS } from '../audio/pcm'
import { createFrames, FRAME_MS, type VoiceDetector } from '../audio/voiceDetector'
import type { Utterance } from '../recogniser'

/** Models read a few seconds best: a long speech is cut at a breath. */
const LONG_MS = 12_000
const BREATH_MS = 300
const LONGEST_MS = 25_000
/** Less than this is a click, not a word. */
const LEAST_SPEECH_MS = 90

/** Turns what one person says into text while they speak. */
export interface SpokenText {
  feed(pcm: Int16Array): void
  partial(): Promise<string>
  end(): Promise<string>
  cancel(): void
}

export function createSpokenText(begin: () => Utterance, isSpeech: VoiceDetector): SpokenText {
  const finished: Promise<string>[] = []
  let current = begin()
  let lengthMs = 0
  let speechMs = 0
  let silentMs = 0

  const { feed } = createFrames((frame) => {
    if (isSpeech(frame)) {
      speechMs += FRAME_MS
      silentMs = 0
    } else silentMs += FRAME_MS
  })

  /** Without a voice there is no text, whatever a model makes of the noise. */
  function finishCurrent() {
    if (speechMs >= LEAST_SPEECH_MS) {
      const text = current.end()
      text.catch(() => undefined)
      finished.push(text)
    } else current.cancel()
  }

  const join = (texts: readonly string[]) => texts.filter(Boolean).join(' ')

  return {
    feed(pcm) {
      current.feed(pcm)
      feed(pcm)
      lengthMs += pcm.length / SAMPLES_PER_MS
      const isBreath = lengthMs >= LONG_MS && silentMs >= BREATH_MS
      if (!isBreath && lengthMs < LONGEST_MS) return
      finishCurrent()
      current = begin()
      lengthMs = 0
      speechMs = 0
    },
    async partial() {
      const texts = speechMs >= LEAST_SPEECH_MS ? [...finished, current.partial()] : finished
      return join(await Promise.all(texts))
    },
    async end() {
      finishCurrent()
      return join(await Promise.all(finished))
    },
    cancel: () => current.cancel(),
  }
}
