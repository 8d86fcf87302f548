import type { LoomwellBridge } from '@shared/bridge'
import { isRecord } from '@shared/json/records'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { type StoredValues, localValues } from '@renderer/kit/lib/storedValues'
import { hasChosenModel, readyDictationModel } from './speechSettings'

export type DictationStatus = 'idle' | 'recording' | 'transcribing'

interface DictationState {
  readonly status: DictationStatus
  /** There is a model that works, as far as is known. */
  readonly isReady: boolean
}

/** What people say into a message. A window has one microphone, whatever number of fields it shows. */
export interface Dictation {
  readonly store: ReadableStore<DictationState>
  /** Follows the engine while a field is shown. Text that no field has asked for goes to the newest one. */
  attach(take: TakeText): () => void
  /** Follows what people choose and install. Starts no engine for those who never did. */
  followModel(): Promise<void>
  /** Returns whether dictation is ready, and has the model loaded if so. */
  checkModel(): Promise<boolean>
  /** The text goes where it was asked for, even if it arrives when something else is on screen. */
  start(take: TakeText): Promise<void>
  stop(): Promise<void>
  cancel(): Promise<void>
}

type TakeText = (text: string) => void

interface Capture {
  take: TakeText
  /** When the person stopped speaking. */
  releasedAt?: number
  /** The engine tells the text twice, and either way may be the only one that reaches this window. */
  toldBy?: 'event' | 'answer'
}

type SpeechBridge = Pick<
  LoomwellBridge['speech'],
  | 'listModels'
  | 'setSelectedModel'
  | 'preload'
  | 'startRecording'
  | 'stopRecording'
  | 'cancel'
  | 'onEvent'
>

const STATUSES: readonly unknown[] = ['idle', 'recording', 'transcribing']
const isStatus = (value: unknown): value is DictationStatus => STATUSES.includes(value)

export function createDictation(
  speech: SpeechBridge,
  { values = localValues, now = () => performance.now() }: DictationDeps = {},
): Dictation {
  const store = createStore<DictationState>()(() => ({
    status: 'idle',
    isReady: !hasChosenModel(values),
  }))
  const fields: TakeText[] = []
  let capture: Capture | null = null
  let unsubscribe: (() => void)[] = []

  const show = (status: DictationStatus) => store.setState({ status })

  function takeEvent(payload: unknown) {
    if (!isRecord(payload) || typeof payload.text !== 'string') return
    if (capture?.toldBy === 'answer') return
    const take = capture?.take ?? fields.at(-1)
    const arrivedAt = now()
    take?.(payload.text)
    if (!capture) return
    capture.toldBy = 'event'
    if (capture.releasedAt === undefined) return
    const drawnAt = now()
    console.info('[speech-timing]', {
      releaseToTextEventMs: arrivedAt - capture.releasedAt,
      textHandlerMs: drawnAt - arrivedAt,
      releaseToDraftUpdateMs: drawnAt - capture.releasedAt,
    })
    capture.releasedAt = undefined
  }

  async function checkModel() {
    const model = await readyDictationModel(speech, values).catch(() => null)
    store.setState({ isReady: model !== null })
    if (model === null) return false
    // Whoever starts to speak hears what is wrong.
    void speech
      .setSelectedModel(model)
      .catch(() => undefined)
      .then(() => speech.preload())
      .catch(() => undefined)
    return true
  }

  return {
    store,
    checkModel,

    async followModel() {
      if (hasChosenModel(values) || !store.getState().isReady) await checkModel()
    },

    attach(take) {
      fields.push(take)
      if (fields.length === 1)
        unsubscribe = [
          speech.onEvent('text', takeEvent),
          speech.onEvent('recording-state', (payload) => {
            if (isRecord(payload) && isStatus(payload.status)) show(payload.status)
          }),
        ]
      return () => {
        fields.splice(fields.indexOf(take), 1)
        if (fields.length === 0) unsubscribe.forEach((end) => end())
      }
    },

    async start(take) {
      const own = (capture = { take })
      await speech.startRecording()
      if (capture === own) show('recording')
    },

    async stop() {
      const own = capture
      if (own) own.releasedAt = now()
      show('transcribing')
      try {
        const { text } = await speech.stopRecording()
        if (capture !== own) return
        show('idle')
        // Nothing was said: whatever comes later has not been waited for.
        if (own && !text) own.releasedAt = undefined
        if (!own || own.toldBy || !text) return
        own.toldBy = 'answer'
        own.take(text)
      } catch (failure) {
        // A cancelled or newer recording has nothing to do with this one's end.
        if (capture === own) throw failure
      }
    },

    async cancel() {
      capture = null
      show('idle')
      await speech.cancel()
    },
  }
}

interface DictationDeps {
  values?: StoredValues
  now?: () => number
}

const dictations = new WeakMap<object, Dictation>()

/** The one of this window. */
export function dictationOf({ speech }: Pick<LoomwellBridge, 'speech'>): Dictation {
  const known = dictations.get(speech) ?? createDictation(speech)
  dictations.set(speech, known)
  return known
}
