import type { SpeechEngine } from '../../speech'
import type { Summaries } from '../summaries'
import type { RecordingFolders } from './folders'
import type { TranscriptionJobs } from './jobs'
import { requireRecordingId } from './recordingId'

export interface RemovalDeps {
  folders: RecordingFolders
  jobs: TranscriptionJobs
  summaries: Pick<Summaries, 'markDeleted' | 'remove'>
  engine: Pick<SpeechEngine, 'sendRequest'>
  isLive(id: string): boolean
  onChanged(): void
}

export interface RecordingRemoval {
  /** Resolves when nothing of the recording is left on this machine. */
  remove(id: unknown): Promise<void>
  isUnderWay(id: string): boolean
}

export function createRemoval(deps: RemovalDeps): RecordingRemoval {
  const { folders, jobs, summaries, engine } = deps
  const underWay = new Set<string>()
  return {
    isUnderWay: (id) => underWay.has(id),
    async remove(value) {
      const id = requireRecordingId(value)
      if (deps.isLive(id)) {
        throw new Error('Cannot delete a recording that is currently in progress.')
      }
      if (underWay.has(id)) throw new Error('This Recording is already being deleted.')
      underWay.add(id)
      try {
        summaries.markDeleted(id)
        // The transcript of a long recording takes its time, and nobody wants it any more.
        if (jobs.kindOf(id)) {
          engine.sendRequest('cancel-meeting-recording', { recordingId: id }).catch(() => undefined)
        }
        await jobs.ended(id)
        await folders.remove(id)
        await summaries.remove(id)
      } finally {
        underWay.delete(id)
        deps.onChanged()
      }
    },
  }
}
