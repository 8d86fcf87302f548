import { join } from 'node:path'
import type { Segment } from '../audio/segmenter'
import type { Utterance } from '../recogniser'
import type { ReadingQueue } from './readingQueue'
import { createTranscript, type Speaker } from './transcript'
import { openWav } from './wavFile'

export type Channel = 'me' | 'them' | 'mixed'

export const channelPath = (dir: string, channel: Channel) => join(dir, 'audio', `${channel}.wav`)

const SPEAKERS: Record<Channel, Speaker> = { me: 'me', them: 'them', mixed: 'Speaker' }

export interface TranscriptionDeps {
  begin(): Utterance
  /** All recordings share a model. */
  queue: ReadingQueue
}

interface TranscriptionOptions {
  /** People still speak. */
  isLive?: boolean
  /** A transcript that replaces another is written only when it is complete. */
  savesOften: boolean
}

/** Writes down a recording, stretch by stretch, from the sound on the disk. */
export interface Transcription {
  add(channel: Channel, segment: Segment): void
  /** Resolves when everything is read; rejects when something could not be. */
  finish(): Promise<{ transcriptEmpty: boolean }>
  cancel(): void
}

export function createTranscription(
  dir: string,
  { begin, queue }: TranscriptionDeps,
  { isLive = false, savesOften }: TranscriptionOptions,
): Transcription {
  const transcript = createTranscript(dir)
  let isCancelled = false
  let failure: unknown = null
  let last: Promise<void> = Promise.resolve()

  async function read(channel: Channel, { from, to }: Segment) {
    const file = openWav(channelPath(dir, channel))
    const utterance = begin()
    try {
      utterance.feed(file.read(from, to))
    } finally {
      file.close()
    }
    transcript.add({ speaker: SPEAKERS[channel], from, text: await utterance.end() })
    if (savesOften && !isCancelled) transcript.save()
  }

  return {
    add(channel, segment) {
      last = queue.add(async () => {
        if (isCancelled) return
        try {
          await read(channel, segment)
        } catch (error) {
          // The others are still worth reading.
          failure ??= error
        }
      }, isLive)
    },
    async finish() {
      await last
      if (failure) throw failure
      if (!isCancelled) transcript.save()
      return { transcriptEmpty: transcript.isEmpty() }
    },
    cancel() {
      isCancelled = true
    },
  }
}
