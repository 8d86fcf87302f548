import type { SystemAudioState } from '../speechProtocol'

/** A recording's sound: the microphone, what the computer played, and both together. */
export type AudioChannel = 'mixed' | 'me' | 'them'

/** The channels whose files exist. */
export type AudioPresence = Partial<Record<AudioChannel, true>>

export interface RecordingMetadata {
  id: string
  title: string
  /** From then on a summary leaves the title alone. */
  titleEditedByUser?: boolean
  /** Absent for meetings that were recorded here. */
  source?: 'audio-file'
  /** ISO 8601; local time with its offset for meetings, UTC for imported files. */
  startedAt: string
  /** Who was signed in at the deployment that writes the summaries. */
  startedBy?: { instanceId: string; userId: string }
  endedAt?: string
  durationMs?: number
  /** False also when the sound has been removed. */
  keepAudio: boolean
  status: 'recording' | 'transcribing' | 'ready' | 'error'
  /** What went wrong, in words for the user. */
  message?: string
  /** Nothing was said. */
  transcriptEmpty?: boolean
  /** "none": the microphone was never heard. */
  micAudio?: 'ok' | 'none'
  audio?: AudioPresence
  /** "unavailable": the other participants are missing. */
  systemAudio?: SystemAudioState
}

export interface RecordingSummaryState {
  status: 'not_started' | 'pending' | 'blocked' | 'stale' | 'ready' | 'failed' | 'not_meaningful'
  /** Which version of the transcript it is about, from 1. */
  revision?: number
  transcriptSha256?: string
  message?: string
  result?: string
  /** There is a summary to show, though perhaps of an older transcript. */
  hasPreviousSummary?: boolean
}

export interface ListedRecording extends RecordingMetadata {
  summary: RecordingSummaryState
}

export interface MeetingSettings {
  keepAudio: boolean
  /** Older sound is removed; transcripts and summaries stay. */
  audioRetentionDays: number
  /** Ask whether to record when another program uses the microphone. */
  detectionEnabled: boolean
  automaticSummaries: boolean
  /** The deployment that writes the summaries. */
  summaryBackendInstanceId?: string
}

export interface RecordingStateEvent {
  recordingId: string
  /** "idle": the recording is finished and its transcript is there. */
  status: 'recording' | 'finalizing' | 'transcribing' | 'idle' | 'error'
  message?: string
  /** The system does not let the program hear what the computer plays. */
  kind?: 'system-audio-permission'
  systemAudio?: SystemAudioState
}

export interface ActiveRecordingState {
  recordingId: string
  status: 'recording' | 'finalizing'
}

/** Where players of the program find recordings: `/recordings/<id>/<channel>?token=…` on 127.0.0.1. */
export interface RecordingServerInfo {
  port: number
  token: string
}

export type MicrophoneStatus = 'starting' | 'not-responding'

/** What the meeting bar shows. */
export type MeetingOverlayState =
  | { mode: 'hidden' }
  | { mode: 'processing' | 'mic-start-failed' }
  | { mode: 'prompt'; app?: string }
  | { mode: 'recording'; recordingId: string; startedAtMs: number; micStatus?: MicrophoneStatus }
  | { mode: 'ready'; recordingId: string }
  | { mode: 'permission-needed'; kind: 'system-audio' }
