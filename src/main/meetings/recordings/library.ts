import { join } from 'node:path'
import { rmSync } from 'node:fs'
import type { ListedRecording, RecordingMetadata, RecordingSummaryState } from '@shared/bridge'
import type { Startable } from '@shared/startable'
import { every, type Clock } from '@shared/time/clock'
import type { SettingsFile } from '../settings/settingsFile'
import { hasAudio, type RecordingFolders } from './folders'
import { requireRecordingId, toIsoWithOffset } from './recordingId'
import { parseTitle } from './title'
import { messageOfStranded, STRANDED, withoutAdvice } from './words'

const DAY_MS = 86_400_000
const PRUNING_MS = 3_600_000

export interface LibraryDeps {
  folders: RecordingFolders
  settings: SettingsFile
  clock: Clock
  /** Its folder is being written or removed. */
  isBusy(id: string): boolean
  summaryOf(recording: RecordingMetadata): RecordingSummaryState
  onChanged(): void
}

/**
 * The recordings as a person finds them, whatever a crash has left behind. As long as it runs, it removes old sound
 * every hour.
 */
export interface RecordingLibrary extends Startable {
  pruneAudio(): void
  list(): ListedRecording[]
  rename(id: unknown, title: unknown): void
  readTranscript(id: unknown): string
}

export function createRecordingLibrary(deps: LibraryDeps): RecordingLibrary {
  const { folders, settings, clock, isBusy, onChanged } = deps

  /** A folder that cannot be handled does not stop the others. */
  function forEach(run: (recording: RecordingMetadata) => void) {
    for (const id of folders.ids()) {
      try {
        const recording = folders.read(id)
        if (recording) run(recording)
      } catch (error) {
        console.error(`[recordings] ${id} could not be put in order`, error)
      }
    }
  }

  /** Says what became of a recording that nobody is working on any more. */
  function settle(recording: RecordingMetadata): RecordingMetadata {
    const { id, status } = recording
    if (isBusy(id) || (status !== 'recording' && status !== 'transcribing')) return recording
    const audio = folders.audioOf(id)
    if (status === 'transcribing') {
      const advice = hasAudio(audio) ? ' — try Transcribe.' : '.'
      const message = `Transcription was interrupted${advice}`
      return store({ ...recording, status: 'error', message, audio })
    }
    // The sound itself is in the channels; this is only what the engine worked with.
    rmSync(join(folders.pathOf(id), 'spool'), { recursive: true, force: true })
    const message = 'Recording interrupted'
    return store({ ...recording, ...endOf(recording), status: 'error', message, audio })
  }

  function endOf({ id, startedAt }: RecordingMetadata) {
    const heardUntil = folders.heardUntil(id)
    return (
      heardUntil && {
        endedAt: toIsoWithOffset(heardUntil),
        durationMs: Math.max(0, heardUntil.getTime() - Date.parse(startedAt)),
      }
    )
  }

  /** A recording is listed even when the disk has no room for what is new about it. */
  function store(recording: RecordingMetadata): RecordingMetadata {
    tolerant(() => folders.write(recording))
    return recording
  }

  /** Removes sound that is too old. Returns what is true of the recording then. */
  function prune(recording: RecordingMetadata): RecordingMetadata {
    const { id, status, startedAt, endedAt = startedAt, audio, message } = recording
    const cutoff = clock.now() - settings.get().audioRetentionDays * DAY_MS
    const isWritten = isBusy(id) || status === 'recording' || status === 'transcribing'
    if (isWritten || !(Date.parse(endedAt) <= cutoff)) return recording
    if (!hasAudio(audio) && !hasAudio(folders.audioOf(id))) return recording
    folders.removeAudio(id)
    return store({
      ...recording,
      keepAudio: false,
      audio: {},
      ...(message && { message: withoutAdvice(message) }),
    })
  }

  function pruneAudio() {
    let hasPruned = false
    forEach((recording) => {
      hasPruned = prune(recording) !== recording || hasPruned
    })
    if (hasPruned) onChanged()
  }

  /** Adds sound that appeared after the recording had failed, and corrects its duration. */
  function repair(recording: RecordingMetadata): RecordingMetadata {
    const repaired = { ...recording, ...repairAudio(recording), ...repairDuration(recording) }
    return JSON.stringify(repaired) === JSON.stringify(recording) ? recording : store(repaired)
  }

  function repairAudio({ id, keepAudio, audio = {}, message }: RecordingMetadata) {
    if (isBusy(id) || !keepAudio) return {}
    const found = folders.audioOf(id)
    const isNew = Object.keys(found).some((channel) => !(channel in audio))
    if (!isNew) return {}
    return { audio: found, ...(message === STRANDED && { message: messageOfStranded(found) }) }
  }

  return {
    start() {
      tolerant(() => forEach(settle))
      tolerant(pruneAudio)
      return every(clock, PRUNING_MS, () => tolerant(pruneAudio))
    },
    pruneAudio: () => tolerant(pruneAudio),

    list() {
      const recordings: ListedRecording[] = []
      tolerant(() =>
        forEach((read) => {
          const recording = repair(prune(settle(read)))
          recordings.push({ ...recording, summary: deps.summaryOf(recording) })
        }),
      )
      const startOf = ({ startedAt }: RecordingMetadata) => Date.parse(startedAt) || 0
      return recordings.sort((a, b) => startOf(b) - startOf(a))
    },

    rename(value, proposed) {
      const id = requireRecordingId(value)
      const title = parseTitle(proposed)
      const recording = folders.read(id)
      if (!recording) throw notFound(id)
      folders.write({ ...recording, title, titleEditedByUser: true })
      onChanged()
    },
    readTranscript: (id) => folders.readTranscript(requireRecordingId(id)),
  }
}

export const notFound = (id: string) => new Error(`Recording "${id}" not found.`)

function repairDuration({ source, startedAt, endedAt, durationMs }: RecordingMetadata) {
  if (source || !endedAt) return {}
  const span = Date.parse(endedAt) - Date.parse(startedAt)
  return span > 0 && span <= DAY_MS && span !== durationMs ? { durationMs: span } : {}
}

/** Before the first recording there is no folder to read. */
function tolerant(run: () => void) {
  try {
    run()
  } catch (error) {
    const isMissing = error instanceof Error && 'code' in error && error.code === 'ENOENT'
    if (!isMissing) console.error('[recordings] the recordings cannot be read', error)
  }
}
