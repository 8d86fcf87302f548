import type {
  SpeechEvent,
  SpeechRequestFields,
  SpeechRequestType,
  SpeechResult,
} from '@shared/speechProtocol'
import { isRecord } from '@shared/json/records'
import type { Clock } from '@shared/time/clock'
import type { SpeechChoices } from '../choices'
import { createListeners } from '../listeners'
import { watchMeetingRequest } from './diagnosedRequests'
import { isEngineGone } from './errors'
import { createEngineProcess, type EngineProcess } from './engineProcess'
import type { RecordingDiagnostics } from './recordingDiagnostics'

/** These change nothing, so they are sent once more when the engine died under them. */
const REPEATABLE: readonly SpeechRequestType[] = ['list-models', 'list-input-devices']

/** What the person has chosen, in this run of the program or an earlier one. */
const CHOICES: readonly SpeechRequestType[] = [
  'set-selected-model',
  'set-meeting-model',
  'set-input-device',
]
/** Every new engine process hears these before anything else. */
const SETTINGS: readonly SpeechRequestType[] = [...CHOICES, 'set-meeting-detection']

type Fields<T extends SpeechRequestType> =
  Record<never, never> extends SpeechRequestFields<T>
    ? [fields?: SpeechRequestFields<T>, timeoutMs?: number]
    : [fields: SpeechRequestFields<T>, timeoutMs?: number]

/** The only link to the program that listens and transcribes. It runs from the first request on. */
export interface SpeechEngine {
  /** Rejects with a `SpeechEngineError` when the engine refuses. Without a time-out it waits as long as the engine lives. */
  sendRequest<T extends SpeechRequestType>(type: T, ...rest: Fields<T>): Promise<SpeechResult<T>>
  onSpeechEvent(listener: (event: SpeechEvent) => void): () => void
  /** An engine process ended, whatever ended it: what it was doing will not be finished. */
  onEngineEnded(listener: () => void): () => void

  /** Ends the process; the next request starts a fresh one. */
  recycleTranscription(): Promise<void>
  /** The process has slept with the machine: replace it before the next meeting. */
  markTranscriptionStale(): void
  /** Replaces a stale process unless something uses it; tells whether it did. */
  refreshStaleTranscription(isBusy: () => boolean): Promise<boolean>
  /** The program ends: no engine starts from here on. */
  destroyTranscription(): void
}

export interface SpeechEngineDeps {
  /** The engine's program; fails when it is missing. */
  locate(): string
  modelDirectory: string
  diagnostics: RecordingDiagnostics
  choices: SpeechChoices
  clock: Clock
}

export function createSpeechEngine(deps: SpeechEngineDeps): SpeechEngine {
  const { diagnostics, choices } = deps
  const settings = new Map<SpeechRequestType, object>()
  const events = createListeners<[event: SpeechEvent]>('transcription')
  const endings = createListeners<[]>('transcription')
  let current: EngineProcess | null = null
  let generation = 0
  let requestCount = 0
  let isStale = false
  let isDestroyed = false

  function ensureProcess(): EngineProcess {
    if (isDestroyed) throw new Error('The program is ending.')
    if (current?.isUsable()) return current
    forget()
    // Someone who heard of the end may have asked for the next one already.
    if (current) return current
    const program = deps.locate()
    generation += 1
    const started: EngineProcess = createEngineProcess({
      ...deps,
      program,
      generation,
      onEvent(event) {
        if (current !== started) return
        if (event.event === 'audio-level') diagnostics.level(event.rms, event.micCallbacks)
        events.tell(event)
      },
      onEnded() {
        if (current === started) forget()
      },
    })
    current = started
    isStale = false
    for (const type of CHOICES) {
      const fields = choices.get(type)
      if (isRecord(fields)) settings.set(type, fields)
    }
    for (const [type, fields] of settings) {
      write(started, type, fields).catch((error) =>
        console.warn(`[transcription] failed to restore '${type}' on the new sidecar`, error),
      )
    }
    return started
  }

  /** The process is over, or about to be: whoever needs it has to begin anew. */
  function forget() {
    if (!current) return
    current = null
    diagnostics.end()
    endings.tell()
  }

  function write(
    engine: EngineProcess,
    type: SpeechRequestType,
    fields: object,
    timeoutMs?: number,
  ) {
    requestCount += 1
    return engine.request({ id: `req${requestCount}`, type, ...fields }, timeoutMs)
  }

  const send = async (type: SpeechRequestType, fields: object, timeoutMs?: number) =>
    write(ensureProcess(), type, fields, timeoutMs)

  async function sendWatched(type: SpeechRequestType, fields: object, timeoutMs?: number) {
    const watched = watchMeetingRequest(type, diagnostics)
    try {
      const result = await send(type, fields, timeoutMs)
      if (SETTINGS.includes(type)) settings.set(type, fields)
      if (CHOICES.includes(type)) choices.set(type, fields)
      watched.succeeded()
      return result
    } catch (error) {
      watched.failed()
      if (!REPEATABLE.includes(type) || !isEngineGone(error)) throw error
      console.warn(
        `[transcription] '${type}' failed because the sidecar died — respawning and retrying once`,
      )
      return send(type, fields, timeoutMs)
    }
  }

  async function recycleTranscription() {
    const old = current
    if (!old) return
    current = null
    isStale = false
    endings.tell()
    await old.recycle()
  }

  return {
    // The engine ships with this program: its answers are of the type that the protocol names.
    sendRequest: <T extends SpeechRequestType>(type: T, ...[fields = {}, timeoutMs]: Fields<T>) =>
      sendWatched(type, fields, timeoutMs) as Promise<SpeechResult<T>>,

    onSpeechEvent: events.add,
    onEngineEnded: endings.add,

    recycleTranscription,
    markTranscriptionStale() {
      if (current) isStale = true
    },
    async refreshStaleTranscription(isBusy) {
      if (!isStale) return false
      if (!current) {
        isStale = false
        return false
      }
      if (current.hasPending() || isBusy()) return false
      await recycleTranscription()
      return true
    },
    destroyTranscription() {
      isDestroyed = true
      diagnostics.end()
      current?.terminate()
      current = null
    },
  }
}
