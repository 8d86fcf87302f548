import type { RecordingStateEvent } from '@shared/bridge'
import type { SpeechEvents } from '@shared/speechProtocol'
import type { SpeechEngine } from '../../speech'
import type { MeetingBar } from '../meetingBar'
import type { RecordingFolders } from '../recordings/folders'
import type { TranscriptionJobs } from '../recordings/jobs'
import { messageOfStranded } from '../recordings/words'
import type { Summaries } from '../summaries'

export interface DeferredDeps {
  engine: Pick<SpeechEngine, 'onEngineEnded'>
  bar: Pick<MeetingBar, 'show'>
  folders: RecordingFolders
  jobs: TranscriptionJobs
  summaries: Pick<Summaries, 'transcriptReady'>
  /** The bar shows nothing more important. */
  isBarFree(): boolean
  pushState(event: RecordingStateEvent): void
  onChanged(): void
}

/** Meetings that have ended while the engine still reads them. */
export interface DeferredTranscripts {
  begin(id: string): void
  /** Handles that the engine has finished or failed, and ignores other events. */
  settle(event: SpeechEvents['meeting-recording-state']): void
  /** From now on the bar shows something else. */
  releaseBar(): void
}

export function createDeferred(deps: DeferredDeps): DeferredTranscripts {
  const { bar, folders, jobs, pushState, onChanged } = deps
  /** The recording that the bar waits for. */
  let shownId: string | null = null

  /** Undefined when it cannot be read. */
  function isTranscriptEmpty(id: string) {
    try {
      return folders.readTranscript(id).trim() === ''
    } catch {
      return undefined
    }
  }

  function settle(event: SpeechEvents['meeting-recording-state']) {
    const { recordingId: id, status, message } = event
    if (status === 'transcribing' || jobs.kindOf(id) !== 'deferred') return
    const isReady = status === 'idle'
    const audio = folders.audioOf(id)
    try {
      folders.update(
        id,
        isReady
          ? { status: 'ready', audio, transcriptEmpty: isTranscriptEmpty(id) }
          : { status: 'error', audio, message: message ?? messageOfStranded(audio) },
      )
    } finally {
      jobs.end(id)
      if (isReady) deps.summaries.transcriptReady(id)
      if (shownId === id) {
        shownId = null
        if (deps.isBarFree()) bar.show(isReady ? { mode: 'ready', recordingId: id } : HIDDEN)
      }
      pushState(event)
      onChanged()
    }
  }

  deps.engine.onEngineEnded(() => {
    for (const id of jobs.idsOf('deferred')) {
      const message = messageOfStranded(folders.audioOf(id))
      settle({ recordingId: id, status: 'error', message })
    }
  })

  return {
    begin(id) {
      jobs.begin(id, 'deferred')
      shownId = id
    },
    settle,
    releaseBar() {
      shownId = null
    },
  }
}

const HIDDEN = { mode: 'hidden' } as const
