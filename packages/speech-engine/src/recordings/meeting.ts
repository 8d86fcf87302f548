/*
 * Records one meeting from two captures, the microphone as 'me' and the system's sound as 'them'.
 * Each piece is written to its side's file first, then cut into segments that are transcribed
 * while the meeting runs. Stop, cancel and a failed write all go through `close`, which ends the
 * captures before the files. `isClosed` and `hasFailed` keep later sound from being written.
 */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import type { SystemAudioState } from '@shared/speechProtocol'
import { every, sleep, type Clock } from '@shared/time/clock'
import type { AudioSource } from '../audio'
import { NO_MICROPHONE } from '../audio/audioSource'
import type { LevelMeter } from '../audio/levelMeter'
import { createSegmenter } from '../audio/segmenter'
import { createSteadyCapture } from '../audio/steadyCapture'
import type { CreateDetector } from '../audio/voiceDetector'
import { SpeechError } from '../protocol/speechError'
import { createSoundFiles, type Side } from './soundFiles'
import { createTranscription, type TranscriptionDeps } from './transcription'

const KEEP_UP_MS = 1000
/** A stop is answered after this time, whatever is still to be read. */
const PATIENCE_MS = 3000

export interface MeetingDeps {
  audio: AudioSource
  clock: Clock
  meter: LevelMeter
  microphone(): string | null
  createDetector: CreateDetector
  transcription: TranscriptionDeps
  /** The disk takes no more: what was written stays. */
  onFailed(error: unknown): void
}

interface MeetingResult {
  transcriptEmpty: boolean
}

/** One meeting that is being recorded. */
export interface Meeting {
  /** Ends the sound. `result` is there in a moment, or `pending` goes on reading. */
  stop(): Promise<{ result: MeetingResult | null; pending: Promise<MeetingResult> }>
  cancel(): Promise<void>
  restartMicrophone(): Promise<void>
  restartAll(): Promise<void>
  systemAudio(): SystemAudioState
}

/** Resolves when the microphone is heard; the other side may come later. */
export async function startMeeting(
  { dir, keepAudio }: { dir: string; keepAudio: boolean },
  deps: MeetingDeps,
): Promise<Meeting> {
  const { audio, clock, meter } = deps
  const files = createSoundFiles(dir, clock)
  const transcription = createTranscription(dir, deps.transcription, {
    isLive: true,
    savesOften: true,
  })
  let hasSystemAudio = false
  let hasFailed = false
  let isClosed = false

  const segmenterOf = (side: Side) =>
    createSegmenter(deps.createDetector(), (segment) => transcription.add(side, segment))
  // Each side has its own segmenter and detector, so speech on one does not affect where the other
  // is cut.
  const segmenters = { me: segmenterOf('me'), them: segmenterOf('them') }

  // Feeds the segmenter what `write` returns, not the raw input, so the transcript follows what is
  // in the file. After the first error nothing more is written, and `onFailed` is told once the
  // files are closed, or even if closing fails.
  function keep(side: Side, write: () => Int16Array | null) {
    if (isClosed || hasFailed) return
    try {
      const sound = write()
      if (sound) segmenters[side].feed(sound)
    } catch (error) {
      hasFailed = true
      const tell = () => deps.onFailed(error)
      void close().then(tell, tell)
    }
  }

  const hear = (side: Side) => (pcm: Int16Array) => {
    keep(side, () => files.append(side, pcm))
    if (side === 'me') meter.microphone(pcm)
    else {
      hasSystemAudio = true
      meter.system(pcm)
    }
  }
  const microphone = createSteadyCapture({
    audio,
    clock,
    source: () => ({ microphone: deps.microphone() }),
    onPcm: hear('me'),
    notes: {
      built: (ms) => `meeting mic capture stream (re)built in ${ms} ms`,
      failed: 'meeting mic capture (re)build failed',
      lost: 'meeting mic capture stalled',
    },
  })
  const system = createSteadyCapture({
    audio,
    clock,
    source: () => 'system',
    onPcm: hear('them'),
    notes: {
      built: (ms) => `system-audio tap (re)built in ${ms} ms`,
      failed: 'system-audio capture unavailable',
      lost: 'system-audio tap lost, tearing down and rebuilding',
    },
  })
  const stopKeepingUp = every(clock, KEEP_UP_MS, () => {
    // Sound that `keepUp` returns takes the same way to the segmenter as captured sound.
    for (const side of ['me', 'them'] as const) keep(side, () => files.keepUp(side))
  })

  async function close() {
    stopKeepingUp()
    await Promise.all([microphone.stop(), system.stop()])
    // Tested after the wait, because two callers can be waiting at once and only the first may
    // close the files. Until then `isClosed` is false, so sound that arrives while the captures
    // stop is still kept.
    if (isClosed) return
    isClosed = true
    files.close()
  }

  async function finish(): Promise<MeetingResult> {
    const result = await transcription.finish()
    // Reached only when the transcription succeeded; if it fails, the sound stays even without
    // `keepAudio`.
    if (!keepAudio) rmSync(join(dir, 'audio'), { recursive: true, force: true })
    return result
  }

  // The other side is worth waiting for, but not worth a missed beginning.
  const others = system.start().then(
    () => true,
    () => false,
  )
  try {
    await microphone.start()
  } catch (error) {
    // Whoever only listens has the others recorded, and is heard once a microphone is there.
    const isMissing = error instanceof SpeechError && error.kind === NO_MICROPHONE
    // The other side is awaited only when the microphone is missing. Any other microphone error
    // ends the start at once, as does having neither side.
    if (!isMissing || !(await others)) {
      transcription.cancel()
      await close()
      throw error
    }
  }

  return {
    async stop() {
      await close()
      // No more sound can arrive after `close`, so the last segments are handed over now, before
      // `finish` completes the transcription.
      segmenters.me.finish()
      segmenters.them.finish()
      const pending = finish()
      const patience = new AbortController()
      // Both outcomes give null, since `patience.abort()` ends the sleep early when the text wins
      // the race.
      const late = sleep(clock, PATIENCE_MS, patience.signal).then(
        () => null,
        () => null,
      )
      // Text after 1 second is returned as `result`. Text that needs 10 gives null after 3, and
      // the caller must then follow `pending`, which goes on.
      const result = await Promise.race([pending, late]).finally(() => patience.abort())
      return { result, pending }
    },
    async cancel() {
      transcription.cancel()
      await close()
    },
    restartMicrophone: microphone.start,
    async restartAll() {
      // A microphone that cannot restart fails the request; the system's sound is optional and may
      // fail quietly.
      await Promise.all([microphone.start(), system.start().catch(() => undefined)])
    },
    // Tells whether the other side was heard at any time in this meeting, not whether its capture
    // is running now.
    systemAudio: () => (hasSystemAudio ? 'ok' : 'unavailable'),
  }
}
