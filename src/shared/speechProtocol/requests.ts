import type { JsonRecord } from '../json/records'

/** What a model is, and whether it can be used now. */
export interface SpeechModelState {
  id: string
  label: string
  sublabel: string
  totalBytes: number
  state: 'ready' | 'not-downloaded' | 'downloading' | 'corrupt' | 'unavailable'
  /** From 0 to 1. */
  progress: number
}

export interface InputDevice {
  id: string
  label: string
  isDefault: boolean
}

/** Names a capture that shows its words while they are spoken. */
export interface LiveWordsReceipt {
  sessionId: string
  generation: number
}

interface SpeechEngineState {
  status: ShortCaptureStatus
  selectedModel: string | null
  meetingModel: string | null
  inputDevice: string | null
  meetingDetection: boolean
  recordingId: string | null
}

export type ShortCaptureStatus = 'recording' | 'transcribing' | 'idle'

type Nothing = Record<never, never>
interface ModelChoice {
  modelId: string
}
/** Asks for the words while they are spoken. */
interface LiveWords {
  partialMode?: 'calendar'
  sessionId?: string
}
/** Says which live words are meant; a plain capture needs no name. */
interface CaptureName {
  sessionId?: string
  captureGeneration?: number
}
interface Recording {
  recordingId: string
}
interface RecordingFolder extends Recording {
  dir: string
}

/** Everything that the speech engine can be asked: the request's fields, and what its answer holds. */
interface SpeechRequests {
  // Devices and models
  'list-input-devices': (fields: Nothing) => { devices: InputDevice[] }
  'list-models': (fields: Nothing) => { models: SpeechModelState[] }
  /** Answered when the model is downloaded and usable. The door stands before each address that is read. */
  'download-model': (fields: ModelChoice & { door: string }) => null
  'delete-model': (fields: ModelChoice) => null

  // Settings, repeated to every new engine process
  'set-selected-model': (fields: ModelChoice) => null
  'set-meeting-model': (fields: ModelChoice) => null
  /** Null stands for whatever the system uses. */
  'set-input-device': (fields: { deviceId: string | null }) => null
  'set-meeting-detection': (fields: { enabled: boolean }) => null

  'get-state': (fields: Nothing) => SpeechEngineState
  preload: (fields: Nothing) => null
  'preload-meeting': (fields: Nothing) => null

  // Short captures: dictation, composer, calendar
  'start-recording': (fields: LiveWords) => LiveWordsReceipt | null
  /** Without `delivery` the text comes as an event of its own. */
  'stop-recording': (fields: { delivery?: 'response' } & CaptureName) => { text: string }
  cancel: (fields: CaptureName) => null
  'set-audio-metering': (fields: { enabled: boolean }) => null

  // Meetings
  'start-meeting-recording': (fields: RecordingFolder & { keepAudio: boolean }) => null
  'stop-meeting-recording': (fields: Recording) => {
    transcriptEmpty: boolean
    pendingTranscription: boolean
  }
  'cancel-meeting-recording': (fields: Recording) => null
  'rearm-meeting-capture': (fields: Recording) => null
  'retry-meeting-microphone': (fields: Recording) => null
  'import-meeting-recording': (fields: RecordingFolder & { sourcePath: string }) => {
    durationMs: number
    transcriptEmpty: boolean
  }
  'retranscribe-meeting-recording': (fields: RecordingFolder) => { transcriptEmpty: boolean }
  'prime-system-audio-permission': (fields: Nothing) => { status: string }
}

export type SpeechRequestType = keyof SpeechRequests
/** As it travels, a line each: the request's own fields stand beside `id` and `type`. */
export type SpeechRequestLine = JsonRecord & { id: string; type: SpeechRequestType }
export type SpeechRequestFields<T extends SpeechRequestType> = Parameters<SpeechRequests[T]>[0]
export type SpeechResult<T extends SpeechRequestType> = ReturnType<SpeechRequests[T]>

/** An import may be two hours long. */
export const LONGEST_IMPORT_MS = 7_200_000
