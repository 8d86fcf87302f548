import type { DesktopHost, HostWindow } from '@loomwell/desktop-host'
import type { Startable } from '@shared/startable'
import type { Clock } from '@shared/time/clock'
import type { Instances } from '../instances'
import type { BridgeHandlers, ChannelsOf } from '../ipc/bridgeHandlers'
import type { Dictation, RecordingDiagnostics, SpeechEngine } from '../speech'

/** Recordings of meetings, with their transcripts and summaries. */
export interface Meetings {
  readonly handlers: BridgeHandlers<ChannelsOf<'meetings'>>
  readonly recorder: MeetingRecorder
  /** Has deployments summarise what was recorded. */
  readonly summaries: Startable
  /** Plays recordings to the pages of the program. */
  readonly audioServer: Startable
}

export interface MeetingsDeps {
  host: DesktopHost
  clock: Clock
  dataDirectory: string
  instances: Instances
  speech: {
    engine: SpeechEngine
    diagnostics: Pick<RecordingDiagnostics, 'lifecycle' | 'overlaySent' | 'overlayReceived'>
    dictation: Pick<Dictation, 'isDictationCapturing' | 'onDictationSessionEnded'>
  }
  getMainWindow(): HostWindow | null
  openMeetingSummary(recordingId: string): void
  openDictationSettings(): void
}

/** Notices meetings, asks whether to record them, and looks after the recordings. */
interface MeetingRecorder extends Startable {
  isRecordingOrFinalizing(): boolean
  /** Resolves when the recording has been written. */
  stopRecording(): Promise<void>
  getFinalizeInFlight(): Promise<void> | null
  /** Whether a click on the meeting bar, not on the program, activated it just now. */
  shouldSuppressMainWindowActivation(): boolean
}
