import type { JsonRecord } from '../json/records'
import type { SystemAudioState } from '../speechProtocol'

export type {
  InputDevice as SpeechInputDevice,
  SpeechModelState as SpeechModel,
} from '../speechProtocol'

/** Records of the recordings; the bridge passes them on untouched. */
export type RecordingMetadata = JsonRecord
export type RecordingSummaryState = JsonRecord
export type MeetingSettings = JsonRecord

export interface HotkeyConfig {
  keys: readonly (string | number)[]
  mode: string
  minHoldMs: number
}

export interface InputPermissions {
  accessibility: boolean
  inputMonitoring: boolean
}

export type ConversationSpeechAction = 'start' | 'stop' | 'cancel'

export type ConversationSpeechEvent = { generation: string; sessionId?: string } & (
  | { type: 'partial'; revision: number; text: string }
  | { type: 'preview-error' | 'start-error'; message: string }
  | { type: 'level'; rms: number }
  | { type: 'final'; text: string }
  | { type: 'recording' | 'transcribing' | 'cancelled' }
)

export interface RecordingStateEvent {
  recordingId: string
  status: 'recording' | 'finalizing' | 'transcribing' | 'idle' | 'error'
  message?: string
  kind?: string
  systemAudio?: SystemAudioState
}

export interface ActiveRecordingState {
  recordingId: string
  status: 'recording' | 'finalizing'
}

export interface RecordingServerInfo {
  port: number
  token: string
}

export type DictationOverlayState = 'idle' | 'held' | 'transcribing' | 'done'

export interface MeetingOverlayState {
  mode:
    | 'hidden'
    | 'prompt'
    | 'recording'
    | 'processing'
    | 'ready'
    | 'mic-start-failed'
    | 'permission-needed'
  app?: string
  recordingId?: string
  startedAtMs?: number
  micStatus?: 'starting' | 'not-responding'
  kind?: string
}
