import type { DesktopHost, HostWindow } from '@loomwell/desktop-host'
import type { Clock } from '@shared/time/clock'
import type { BridgeHandlers, ChannelsOf } from '../ipc/bridgeHandlers'
import type { Dictation } from './dictation'
import type { RecordingDiagnostics, SpeechEngine } from './engine'

export type { Dictation, RecordingDiagnostics, SpeechEngine }

/** Everything that listens to a person, and the engine behind it. */
export interface Speech {
  readonly handlers: BridgeHandlers<ChannelsOf<'speech'>>
  readonly dictation: Dictation
  /** Has dictation as it was left, when the program starts without a window that would see to it. */
  resumeDictation(): void
  readonly engine: SpeechEngine
  readonly diagnostics: RecordingDiagnostics
  /** Ends the speech engine, whatever it does. */
  destroyTranscription(): void
}

export interface SpeechDeps {
  host: DesktopHost
  clock: Clock
  dataDirectory: string
  /** The folder of the files that ship with the program. */
  resources: string
  getMainWindow(): HostWindow | null
  /** Who may use the calendar's live words; null when nobody is signed in. */
  speechScope(): string | null
}
