import type { DesktopHost, HostWindow } from '@loomwell/desktop-host'
import type { Clock } from '@shared/time/clock'
import type { Instances } from '../instances'
import type { BridgeHandlers, ChannelsOf } from '../ipc/bridgeHandlers'
import type { Dictation } from './dictation'

export type { Dictation }

/** Everything that listens: dictation, meeting recordings, their engine and their files. */
export interface Speech {
  readonly handlers: BridgeHandlers<ChannelsOf<'speech'> | ChannelsOf<'meetings'>>
  readonly dictation: Dictation
  readonly recorder: MeetingRecorder
  readonly summaries: MeetingSummaries
  readonly audioServer: RecordingAudioServer
  /** Ends the speech engine, whatever it does. */
  destroyTranscription(): void
}

export interface SpeechDeps {
  host: DesktopHost
  clock: Clock
  dataDirectory: string
  /** The folder of the files that ship with the program. */
  resources: string
  instances: Instances
  getMainWindow(): HostWindow | null
  /** Who may use the calendar's live words; null when nobody is signed in. */
  speechScope(): string | null
  openMeetingSummary(recordingId: string): void
}

export interface MeetingRecorder {
  createMeetingOverlayWindow(): void
  destroyMeetingOverlayWindow(): void
  initMeetingRecorder(): void
  disposeMeetingRecorder(): void
  handleSystemSuspend(): void
  handleSystemResume(): void

  isRecordingOrFinalizing(): boolean
  /** Resolves when the recording has been written. */
  stopRecording(): Promise<void>
  getFinalizeInFlight(): Promise<void> | null
  /** Whether a click on the meeting bar, not on the program, activated it just now. */
  shouldSuppressMainWindowActivation(): boolean
}

export interface MeetingSummaries {
  initMeetingSummaryOrchestrator(onRecordingsChanged: () => void): void
  disposeMeetingSummaryOrchestrator(): void
}

/** Plays recordings to the pages of the program. */
export interface RecordingAudioServer {
  startRecordingServer(): Promise<void>
  stopRecordingServer(): void
}
