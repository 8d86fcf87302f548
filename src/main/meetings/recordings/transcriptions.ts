import { stat } from 'node:fs/promises'
import { basename } from 'node:path'
import type { HostPower } from '@loomwell/desktop-host'
import type { RecordingMetadata, RecordingStateEvent } from '@shared/bridge'
import { flag, having, wholeNumber } from '@shared/json/checks'
import { LONGEST_IMPORT_MS } from '@shared/speechProtocol'
import type { Clock } from '@shared/time/clock'
import type { SpeechEngine } from '../../speech'
import type { SettingsFile } from '../settings/settingsFile'
import type { Summaries } from '../summaries'
import type { RecordingFolders } from './folders'
import type { JobKind, TranscriptionJobs } from './jobs'
import { notFound } from './library'
import { createRecordingId, requireRecordingId } from './recordingId'
import { titleOfFile } from './title'
import { messageOf, wordFailure } from './words'

const isMediaDuration = wholeNumber(1, LONGEST_IMPORT_MS)
const isImported = having({ durationMs: isMediaDuration, transcriptEmpty: flag })

export interface TranscriptionDeps {
  folders: RecordingFolders
  jobs: TranscriptionJobs
  settings: SettingsFile
  summaries: Pick<Summaries, 'transcriptReady' | 'transcriptRenewed'>
  engine: Pick<SpeechEngine, 'sendRequest' | 'onSpeechEvent'>
  power: HostPower
  clock: Clock
  isLive(id: string): boolean
  isDeleting(id: string): boolean
  pushState(event: RecordingStateEvent): void
  onChanged(): void
}

/** Transcripts that a person asks for: of a sound file, or of a recording that is transcribed again. */
export interface Transcriptions {
  /** Returns the new recording's id once it is transcribed, or null when it was deleted meanwhile. */
  importFile(path: string): Promise<string | null>
  retranscribe(id: unknown): Promise<void>
}

export function createTranscriptions(deps: TranscriptionDeps): Transcriptions {
  const { folders, jobs, settings, summaries, engine, clock, pushState, onChanged } = deps

  engine.onSpeechEvent((event) => {
    if (event.event !== 'meeting-audio-import-prepared') return
    const { recordingId: id, durationMs } = event
    if (jobs.kindOf(id) !== 'import' || !isMediaDuration(durationMs)) return
    const recording = folders.read(id)
    if (!recording) return
    folders.update(id, { ...timesOf(recording, durationMs), audio: folders.audioOf(id) })
    onChanged()
  })

  /** As if the media had ended when its length became known. */
  function timesOf({ endedAt }: RecordingMetadata, durationMs: number) {
    const end = endedAt ?? new Date(clock.now()).toISOString()
    return {
      startedAt: new Date(Date.parse(end) - durationMs).toISOString(),
      endedAt: end,
      durationMs,
    }
  }

  /** Runs one transcription, stores its result or its failure, and frees the folder. */
  async function transcribe(
    first: RecordingMetadata,
    kind: JobKind,
    read: () => Promise<Partial<RecordingMetadata>>,
    tellSummaries: (id: string) => void,
  ) {
    const { id } = first
    const letSleep = deps.power.keepAwake('Transcribing a recording')
    jobs.begin(id, kind)
    onChanged()
    try {
      const result = await read()
      if (!(folders.read(id) ?? first).keepAudio) folders.removeAudio(id)
      const audio = folders.audioOf(id)
      folders.update(id, { ...result, audio, status: 'ready', message: undefined }, first)
      tellSummaries(id)
      pushState({ recordingId: id, status: 'idle' })
    } catch (error) {
      // Nobody waits for a recording that was deleted.
      if (deps.isDeleting(id)) return
      console.error(`[recordings] ${id} could not be transcribed`, error)
      const audio = folders.audioOf(id)
      const message = wordFailure(error, audio)
      folders.update(id, { status: 'error', message, audio }, first)
      pushState({ recordingId: id, status: 'error', message })
      throw message === messageOf(error) ? error : new Error(message, { cause: error })
    } finally {
      jobs.end(id)
      letSleep()
      onChanged()
    }
  }

  return {
    async importFile(path) {
      if (!/\.(mp3|wav|m4a)$/i.test(path)) throw new Error('Choose an MP3, WAV or M4A audio file.')
      const file = await stat(path)
      if (!file.isFile() || file.size === 0) throw new Error('Choose a non-empty audio file.')
      if (jobs.idsOf('import').length > 0) {
        throw new Error('An audio file is already being transcribed. Wait for it to finish.')
      }
      const now = new Date(clock.now())
      const recording: RecordingMetadata = {
        id: createRecordingId(now),
        title: titleOfFile(basename(path)),
        source: 'audio-file',
        startedAt: now.toISOString(),
        keepAudio: settings.get().keepAudio,
        status: 'transcribing',
      }
      const { id } = recording
      try {
        folders.write(recording)
      } catch (error) {
        await folders.remove(id).catch(() => undefined)
        throw new Error(messageOf(error), { cause: error })
      }
      const read = async () => {
        const dir = folders.pathOf(id)
        const result: unknown = await engine.sendRequest('import-meeting-recording', {
          recordingId: id,
          dir,
          sourcePath: path,
        })
        if (!isImported(result)) {
          throw new Error('The transcription engine returned an invalid audio result.')
        }
        const { durationMs, transcriptEmpty } = result
        return { ...timesOf(folders.read(id) ?? recording, durationMs), transcriptEmpty }
      }
      await transcribe(recording, 'import', read, summaries.transcriptReady)
      return deps.isDeleting(id) ? null : id
    },

    async retranscribe(value) {
      const id = requireRecordingId(value)
      const recording = folders.read(id)
      if (!recording) throw notFound(id)
      if (deps.isDeleting(id)) throw new Error('This Recording is already being deleted.')
      if (deps.isLive(id) || jobs.kindOf(id)) {
        throw new Error('This recording is still transcribing — wait for it to finish.')
      }
      folders.update(id, { status: 'transcribing' })
      pushState({ recordingId: id, status: 'transcribing' })
      const read = async () => {
        const dir = folders.pathOf(id)
        const request = { recordingId: id, dir }
        const { transcriptEmpty } = await engine.sendRequest(
          'retranscribe-meeting-recording',
          request,
        )
        return { transcriptEmpty }
      }
      await transcribe(recording, 'retranscribe', read, summaries.transcriptRenewed)
    },
  }
}
