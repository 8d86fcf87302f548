import { existsSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { AudioChannel, AudioPresence, RecordingMetadata } from '@shared/bridge'
import { having, oneOf, text } from '@shared/json/checks'
import { sleep, type Clock } from '@shared/time/clock'
import { readJsonFile, RETRY_MS, writeJsonFile } from '../../files/jsonFile'
import { isRecordingId } from './recordingId'

const CHANNELS = ['mixed', 'me', 'them'] as const satisfies readonly AudioChannel[]
const isChannel = oneOf(CHANNELS)

/** The engine may still be closing its files when it has failed. */
const GRACE_STEP_MS = 300
const GRACE_STEPS = 5

const isMetadata = having({
  title: text,
  startedAt: text,
  status: oneOf(['recording', 'transcribing', 'ready', 'error']),
})

export const hasAudio = (presence: AudioPresence | undefined): boolean =>
  Object.values(presence ?? {}).some(Boolean)

/** One folder for every recording: what it is, its sound, its transcript and its summary. */
export interface RecordingFolders {
  /** All ids; fails when the folder of the recordings cannot be read. */
  ids(): string[]
  pathOf(id: string): string
  exists(id: string): boolean
  remove(id: string): Promise<void>

  /** Null when there is no such recording, or nothing that can be read. */
  read(id: string): RecordingMetadata | null
  /** Fails when the disk takes nothing. */
  write(metadata: RecordingMetadata): void
  /**
   * Changes what is known of a recording; `fallback` stands in for a record that cannot be read. Where the disk is
   * full, it is written as soon as there is room, and known until then.
   */
  update(
    id: string,
    changes: Partial<RecordingMetadata>,
    fallback?: RecordingMetadata,
  ): RecordingMetadata | null
  /** Fails when it cannot be read. */
  readTranscript(id: string): string

  audioOf(id: string): AudioPresence
  /** Waits a moment for files that are about to appear. */
  audioSoon(id: string): Promise<AudioPresence>
  removeAudio(id: string): void
  /** When the sound ends. */
  heardUntil(id: string): Date | null
  /** Null unless the file exists. Both values may come from a request. */
  channelPath(id: unknown, channel: unknown): string | null
  /** The file that a person means by "the recording". */
  soundFile(id: unknown): string | null
}

export function createRecordingFolders(dataDirectory: string, clock: Clock): RecordingFolders {
  const root = join(dataDirectory, 'recordings')
  const pathOf = (id: string) => join(root, id)
  const metadataPath = (id: string) => join(pathOf(id), 'metadata.json')
  const audioPath = (id: string) => join(pathOf(id), 'audio')
  const wavPath = (id: string, channel: AudioChannel) => join(audioPath(id), `${channel}.wav`)
  const isFile = (path: string) => statSync(path, { throwIfNoEntry: false })?.isFile() ?? false

  /** What the disk had no room for. */
  const unwritten = new Map<string, RecordingMetadata>()
  let isRetryPlanned = false

  function read(id: string): RecordingMetadata | null {
    const newest = unwritten.get(id)
    if (newest) return newest
    const content = readJsonFile(metadataPath(id))
    return isMetadata(content) ? { ...(content as unknown as RecordingMetadata), id } : null
  }

  function write(metadata: RecordingMetadata) {
    writeJsonFile(metadataPath(metadata.id), metadata, { indented: true })
    unwritten.delete(metadata.id)
  }

  function writeUnwritten() {
    for (const metadata of unwritten.values()) {
      try {
        write(metadata)
      } catch (error) {
        console.error(`[recordings] nothing can be written about ${metadata.id}`, error)
      }
    }
    if (unwritten.size === 0 || isRetryPlanned) return
    isRetryPlanned = true
    clock.after(RETRY_MS, () => {
      isRetryPlanned = false
      writeUnwritten()
    })
  }

  const audioOf = (id: string): AudioPresence =>
    Object.fromEntries(
      CHANNELS.filter((channel) => existsSync(wavPath(id, channel))).map((name) => [name, true]),
    )

  function channelPath(id: unknown, channel: unknown): string | null {
    if (!isRecordingId(id) || !isChannel(channel)) return null
    const path = wavPath(id, channel)
    return existsSync(path) ? path : null
  }

  return {
    ids: () =>
      readdirSync(root, { withFileTypes: true })
        .filter((entry) => entry.isDirectory() && isRecordingId(entry.name))
        .map(({ name }) => name),
    pathOf,
    exists: (id) => existsSync(pathOf(id)),
    async remove(id) {
      unwritten.delete(id)
      await rm(pathOf(id), { recursive: true, force: true, maxRetries: 3 })
    },

    read,
    write,
    update(id, changes, fallback) {
      const known = read(id) ?? fallback
      if (!known) return null
      const metadata = { ...known, ...changes }
      unwritten.set(id, metadata)
      writeUnwritten()
      return metadata
    },
    readTranscript: (id) => readFileSync(join(pathOf(id), 'transcript.md'), 'utf8'),

    audioOf,
    async audioSoon(id) {
      for (let step = 0; step < GRACE_STEPS && !hasAudio(audioOf(id)); step += 1) {
        await sleep(clock, GRACE_STEP_MS)
      }
      return audioOf(id)
    },
    removeAudio: (id) => rmSync(audioPath(id), { recursive: true, force: true }),
    heardUntil(id) {
      const times = CHANNELS.map((channel) => wavPath(id, channel))
        .map((path) => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0)
        .filter((time) => time > 0)
      return times.length > 0 ? new Date(Math.max(...times)) : null
    },
    channelPath,
    soundFile: (id) =>
      CHANNELS.map((channel) => channelPath(id, channel)).find(
        (path) => path !== null && isFile(path),
      ) ?? null,
  }
}
