/*
 * Turns a sound file into a recording's mixed channel and its transcript. Decoded bytes become
 * samples that go both to a WAV file and to a segmenter, whose segments are queued for
 * transcription while decoding still runs. Once the file is complete `onPrepared` is called, and
 * the result follows when the text is finished. A failure while decoding removes the audio folder
 * again.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createReadStream, mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { LONGEST_IMPORT_MS } from '@shared/speechProtocol'
import { createPcmReader, SAMPLE_RATE, SAMPLES_PER_MS } from '../audio/pcm'
import { createSegmenter } from '../audio/segmenter'
import type { CreateDetector } from '../audio/voiceDetector'
import { SpeechError } from '../protocol/speechError'
import { channelPath, createTranscription, type TranscriptionDeps } from './transcription'
import { createWavWriter, isOurForm, WAV_HEADER_BYTES } from './wavFile'

export interface ImportDeps {
  createDetector: CreateDetector
  transcription: TranscriptionDeps
  signal: AbortSignal
  /** The sound is in the recording's folder; reading it takes longer. */
  onPrepared(durationMs: number): void
}

/** Makes a recording of a sound file, up to two hours long. */
export async function importAudio(dir: string, sourcePath: string, deps: ImportDeps) {
  const { signal } = deps
  const transcription = createTranscription(dir, deps.transcription, { savesOften: true })
  signal.addEventListener('abort', transcription.cancel, { once: true })
  const segmenter = createSegmenter(deps.createDetector(), (segment) =>
    transcription.add('mixed', segment),
  )
  mkdirSync(join(dir, 'audio'), { recursive: true, mode: 0o700 })
  const file = createWavWriter(channelPath(dir, 'mixed'))
  const read = createPcmReader((pcm) => {
    file.append(pcm)
    segmenter.feed(pcm)
  })
  try {
    for await (const chunk of decode(sourcePath, signal)) {
      read(chunk as Buffer)
      // Counted in samples after each chunk, so a file that is too long is refused soon after it
      // crosses the limit.
      if (file.length > LONGEST_IMPORT_MS * SAMPLES_PER_MS) {
        throw new SpeechError('An audio file can be two hours long at most.', 'too-long')
      }
    }
    if (file.length === 0) throw unreadable()
  } catch (error) {
    // Segments may already be queued, so the transcription is stopped first; the writer is closed
    // before its folder is deleted.
    transcription.cancel()
    file.close()
    rmSync(join(dir, 'audio'), { recursive: true, force: true })
    throw error
  }
  file.close()
  // Must come before `transcription.finish()`, so that a segment still open in the segmenter can
  // be added.
  segmenter.finish()
  // A file shorter than a millisecond would round down to 0, so the duration is at least 1.
  const durationMs = Math.max(1, Math.floor(file.length / SAMPLES_PER_MS))
  deps.onPrepared(durationMs)
  return { durationMs, ...(await transcription.finish()) }
}

const unreadable = () =>
  new SpeechError('This file holds no sound that can be read.', 'unreadable-audio')

async function* decode(path: string, signal: AbortSignal): AsyncGenerator<unknown> {
  // Sound already in the recording's own form needs no converter. Reading starts just behind the
  // header, so only samples are yielded.
  if (isOurForm(path)) {
    yield* createReadStream(path, { start: WAV_HEADER_BYTES, signal })
    return
  }
  // Converts one second more than allowed, 7201 seconds for two hours. A longer file then crosses
  // the limit and is refused, where an exact cut would pass it off as complete.
  const input = ['-nostdin', '-v', 'error', '-t', String(LONGEST_IMPORT_MS / 1000 + 1), '-i', path]
  const output = ['-vn', '-ac', '1', '-ar', String(SAMPLE_RATE), '-f', 's16le', '-']
  const converter = spawn('ffmpeg', [...input, ...output], {
    stdio: ['ignore', 'pipe', 'ignore'],
    signal,
  })
  // Listens before the output is read, because 'close' could otherwise fire unnoticed. The empty
  // catch covers a converter that fails while nobody is awaiting `ended` yet.
  const ended = once(converter, 'close')
  ended.catch(() => undefined)
  try {
    yield* converter.stdout as Readable
    const [code] = await ended
    // Comes before the exit code, so a cancelled conversion is not reported as an unreadable file.
    signal.throwIfAborted()
    if (code !== 0) throw unreadable()
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'ENOENT') {
      throw new SpeechError(
        'Install the package "ffmpeg" to import this file.',
        'converter-missing',
      )
    }
    throw error
  } finally {
    // Also reached when the consumer stops early, as it does for a file that is too long; the
    // converter would otherwise go on running.
    converter.kill()
  }
}
