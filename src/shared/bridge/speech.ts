export type {
  InputDevice as SpeechInputDevice,
  SpeechModelState as SpeechModel,
} from '../speechProtocol'

export interface HotkeyConfig {
  keys: readonly (string | number)[]
  mode: string
  minHoldMs: number
}

export interface InputPermissions {
  accessibility: boolean
  inputMonitoring: boolean
  /** Wayland keeps the keys from all programs but the one in front, and this desktop lends none. */
  isWayland: boolean
  /** The keys that the desktop lends in place of the chosen ones, once the person has agreed. */
  lentKeys: readonly string[] | null
}

export type ConversationSpeechAction = 'start' | 'stop' | 'cancel'

export type ConversationSpeechEvent = { generation: string; sessionId?: string } & (
  | { type: 'partial'; revision: number; text: string }
  | { type: 'preview-error' | 'start-error'; message: string }
  | { type: 'level'; rms: number }
  | { type: 'final'; text: string }
  | { type: 'recording' | 'transcribing' | 'cancelled' }
)

/** "arming": the microphone is on, and the press may still prove too short. */
export type DictationOverlayState = 'idle' | 'arming' | 'held' | 'transcribing' | 'done'
