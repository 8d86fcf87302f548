import { isRecord, textOf } from '@shared/json/records'
import type { SpeechEngine } from './speechEngine'

/** Short captures share the microphone: one owner at a time. */
export interface CaptureSlot {
  /** Resolves once the microphone runs. With live words the engine shows them while they are spoken. */
  startCapture(id: string, withLiveWords?: boolean): Promise<void>
  /** The text is empty when the capture was cancelled meanwhile. Without `responseOnly` it also comes as the engine's "text" event. */
  finishCapture(id: string, responseOnly?: boolean): Promise<{ text: string }>
  /** Discards the capture; does nothing for anyone who does not own the slot. */
  cancelCapture(id: string): Promise<void>

  /** Whether live words of this generation still belong to a running capture of `id`. */
  ownsPartial(id: string, generation: number): boolean
  /** The same, once the capture has started. */
  ownsPartialAfterStart(id: string, generation: number): Promise<boolean>
}

interface Capture {
  id: string
  start: Promise<void>
  isFinishing: boolean
  cancellation: Promise<void> | null
  hasLiveWords: boolean
  generation: number | null
}

export function createCaptureSlot({
  sendRequest,
  onEngineEnded,
}: Pick<SpeechEngine, 'sendRequest' | 'onEngineEnded'>): CaptureSlot {
  let held: Capture | null = null

  const release = (capture: Capture) => {
    if (held === capture) held = null
  }

  // The sound went with the engine, and the next one knows nothing of this capture.
  onEngineEnded(() => {
    held = null
  })

  /** How the engine knows a capture with live words. */
  const nameOf = ({ id, hasLiveWords, generation }: Capture) =>
    hasLiveWords && generation !== null ? { sessionId: id, captureGeneration: generation } : {}

  async function begin(capture: Capture) {
    const { id, hasLiveWords } = capture
    if (!hasLiveWords) {
      await sendRequest('start-recording')
      return
    }
    const receipt = await sendRequest('start-recording', { partialMode: 'calendar', sessionId: id })
    const generation = receipt?.sessionId === id ? receipt.generation : 0
    if (!Number.isSafeInteger(generation) || generation <= 0) {
      sendRequest('cancel', { sessionId: id }).catch(() => undefined)
      throw new Error(
        'This speech sidecar does not support Calendar live words. Rebuild or update the app.',
      )
    }
    capture.generation = generation
  }

  async function discard(capture: Capture) {
    try {
      await capture.start
      if (held === capture) await sendRequest('cancel', nameOf(capture))
    } catch {
      // The capture is over either way.
    }
    release(capture)
  }

  const ownsPartial = (id: string, generation: number) =>
    held?.id === id &&
    held.hasLiveWords &&
    !held.isFinishing &&
    !held.cancellation &&
    held.generation === generation

  return {
    async startCapture(id, withLiveWords = false) {
      while (held?.cancellation) await held.cancellation
      if (held) throw new Error('The microphone is already in use.')
      const capture: Capture = {
        id,
        start: Promise.resolve(),
        isFinishing: false,
        cancellation: null,
        hasLiveWords: withLiveWords,
        generation: null,
      }
      held = capture
      capture.start = begin(capture)
      try {
        await capture.start
      } catch (error) {
        if (!capture.cancellation) release(capture)
        throw error
      }
    },

    async finishCapture(id, responseOnly = true) {
      const capture = held
      if (capture?.id !== id || capture.isFinishing || capture.cancellation) {
        throw new Error('This recording is no longer active.')
      }
      capture.isFinishing = true
      const isDropped = () => held !== capture || capture.cancellation !== null
      try {
        await capture.start
        if (isDropped()) return { text: '' }
        const delivery =
          responseOnly || capture.hasLiveWords ? { delivery: 'response' as const } : {}
        const answer = await sendRequest('stop-recording', { ...delivery, ...nameOf(capture) })
        return { text: isDropped() || !isRecord(answer) ? '' : (textOf(answer.text) ?? '') }
      } finally {
        if (!capture.cancellation) release(capture)
      }
    },

    async cancelCapture(id) {
      const capture = held
      if (capture?.id !== id) return
      capture.isFinishing = true
      capture.cancellation ??= discard(capture)
      await capture.cancellation
    },

    ownsPartial,

    async ownsPartialAfterStart(id, generation) {
      const capture = held
      if (capture?.id !== id) return false
      try {
        await capture.start
      } catch {
        return false
      }
      return held === capture && ownsPartial(id, generation)
    },
  }
}
