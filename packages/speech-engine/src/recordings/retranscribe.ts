import { existsSync } from 'node:fs'
import { setImmediate as breathe } from 'node:timers/promises'
import { SAMPLE_RATE } from '../audio/pcm'
import { createSegmenter } from '../audio/segmenter'
import type { CreateDetector } from '../audio/voiceDetector'
import { SpeechError } from '../protocol/speechError'
import {
  channelPath,
  createTranscription,
  type Channel,
  type TranscriptionDeps,
} from './transcription'
import { openWav } from './wavFile'

/** Reads a recording's sound once more. The old transcript stays until the new one is complete. */
export async function retranscribe(
  dir: string,
  deps: { createDetector: CreateDetector; transcription: TranscriptionDeps; signal: AbortSignal },
) {
  const exists = (channel: Channel) => existsSync(channelPath(dir, channel))
  const sides = (['me', 'them'] as const).filter(exists)
  const channels = sides.length > 0 ? sides : (['mixed'] as const).filter(exists)
  if (channels.length === 0) {
    throw new SpeechError('The sound of this recording is no longer there.', 'no-audio')
  }
  const transcription = createTranscription(dir, deps.transcription, { savesOften: false })
  deps.signal.addEventListener('abort', transcription.cancel)
  for (const channel of channels) {
    const segmenter = createSegmenter(deps.createDetector(), (segment) =>
      transcription.add(channel, segment),
    )
    const file = openWav(channelPath(dir, channel))
    try {
      for (let at = 0; at < file.length; at += SAMPLE_RATE) {
        segmenter.feed(file.read(at, at + SAMPLE_RATE))
        await breathe()
      }
    } finally {
      file.close()
    }
    segmenter.finish()
  }
  return transcription.finish()
}
