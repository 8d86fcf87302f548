import type { LiveWordsReceipt, ShortCaptureStatus } from './requests'

/** What the speech engine tells unasked, each event with its own fields. */
export interface SpeechEvents {
  'audio-level': {
    /** Level of the microphone. */
    rms: number
    /** Level of what the computer plays. */
    systemRms: number
    /** How often the microphone has delivered sound so far. */
    micCallbacks: number
  }
  text: { text: string }
  'recording-state': { status: ShortCaptureStatus }
  /** Progress runs from 0 to 1. */
  'download-progress': { modelId: string; overallProgress: number }
  /** The whole live text so far. */
  partial: LiveWordsReceipt & { revision: number; text: string }
  'partial-error': LiveWordsReceipt & { message: string }
  /** Another program began to use the microphone, or ended that. */
  'meeting-signal': { kind: 'mic-active' | 'mic-inactive'; app: string }
  'meeting-recording-state': {
    recordingId: string
    status: 'transcribing' | 'idle' | 'error'
    message?: string
    systemAudio?: SystemAudioState
  }
  'meeting-audio-import-prepared': { recordingId: string; durationMs: number }
  'meeting-transcript-chunk': { recordingId: string; text: string }
}

/** "unavailable": the other participants are missing from the recording. */
export type SystemAudioState = 'ok' | 'unavailable'

export type SpeechEventName = keyof SpeechEvents

/** An event as it travels: its name beside its fields. */
export type SpeechEvent = {
  [Name in SpeechEventName]: { event: Name } & SpeechEvents[Name]
}[SpeechEventName]
