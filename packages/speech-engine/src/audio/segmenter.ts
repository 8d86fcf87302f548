import { SAMPLES_PER_MS } from './pcm'
import { createFrames, FRAME_MS, FRAME_SAMPLES, type VoiceDetector } from './voiceDetector'

/** A stretch of speech between two positions in its channel, in samples. */
export interface Segment {
  from: number
  to: number
}

/** Shorter noises are no speech. */
const ONSET_FRAMES = 3
const PAUSE_MS = 500
const LONGEST_MS = 20_000
/** Speech that lasts this long ends at the next short breath. */
const LONG_MS = 12_000
const BREATH_MS = 150
/** Quiet sounds before and after what the detector hears belong to the words. */
const MARGIN = 300 * SAMPLES_PER_MS

/** Finds speech in sound that arrives piece by piece. */
export function createSegmenter(isSpeech: VoiceDetector, onSegment: (segment: Segment) => void) {
  let position = 0
  let voiced = 0
  let silentMs = 0
  let from: number | null = null
  let lastEnd = 0

  function end(at: number) {
    if (from === null) return
    const segment = { from, to: at }
    lastEnd = at
    from = null
    voiced = 0
    onSegment(segment)
  }

  function hear(frame: Int16Array) {
    position += FRAME_SAMPLES
    if (isSpeech(frame)) {
      voiced += 1
      silentMs = 0
    } else {
      silentMs += FRAME_MS
      if (from === null) voiced = 0
    }
    if (from === null) {
      if (voiced < ONSET_FRAMES) return
      from = Math.max(lastEnd, position - voiced * FRAME_SAMPLES - MARGIN)
    }
    const lengthMs = (position - from) / SAMPLES_PER_MS
    const isPause = silentMs >= (lengthMs >= LONG_MS ? BREATH_MS : PAUSE_MS)
    if (isPause || lengthMs >= LONGEST_MS) {
      end(Math.min(position, position - silentMs * SAMPLES_PER_MS + MARGIN))
    }
  }

  const frames = createFrames(hear)
  return {
    feed: frames.feed,
    /** The sound is over, and with it what is being said. */
    finish: () => end(position + frames.restLength()),
  }
}
