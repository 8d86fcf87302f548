import { joinPcm, SAMPLE_RATE, SAMPLES_PER_MS } from './pcm'

export const FRAME_MS = 30
export const FRAME_SAMPLES = FRAME_MS * SAMPLES_PER_MS

/** "normal" bears a noisy room; "gentle" would rather hear noise than miss a quiet word. */
const STRICTNESS = { gentle: 0, normal: 2 }

/** Cuts sound that arrives in pieces of any length into frames. */
export function createFrames(onFrame: (frame: Int16Array) => void) {
  let rest = new Int16Array(0)
  return {
    feed(pcm: Int16Array) {
      const sound = rest.length > 0 ? joinPcm([rest, pcm]) : pcm
      let at = 0
      for (; at + FRAME_SAMPLES <= sound.length; at += FRAME_SAMPLES) {
        onFrame(sound.subarray(at, at + FRAME_SAMPLES))
      }
      rest = sound.slice(at)
    },
    /** Samples that do not fill a frame yet. */
    restLength: () => rest.length,
  }
}

/** Tells whether somebody speaks in a frame of sound. It remembers the frames before. */
export type VoiceDetector = (frame: Int16Array) => boolean

export type CreateDetector = (strictness?: keyof typeof STRICTNESS) => VoiceDetector

/** Loads once; each stream of sound gets a detector of its own. */
export async function loadVoiceDetectors(): Promise<CreateDetector> {
  const { default: load } = await import('@echogarden/fvad-wasm')
  const library = await load()
  const buffer = library._malloc(FRAME_SAMPLES * 2)
  return (strictness = 'normal') => {
    const detector = library._fvad_new()
    library._fvad_set_sample_rate(detector, SAMPLE_RATE)
    library._fvad_set_mode(detector, STRICTNESS[strictness])
    return (frame) => {
      library.HEAP16.set(frame, buffer >> 1)
      return library._fvad_process(detector, buffer, FRAME_SAMPLES) === 1
    }
  }
}
