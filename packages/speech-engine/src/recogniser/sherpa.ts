/*
 * Collects sound and decodes it with an offline recogniser, which has no running state between
 * calls. `partial` and `end` therefore both decode everything from the beginning, and `end` then
 * empties the collection for the next utterance.
 */
import { availableParallelism } from 'node:os'
import sherpa from 'sherpa-onnx-node'
import { joinPcm, SAMPLE_RATE } from '../audio/pcm'
import type { ModelFiles, RunningModel } from './recogniser'

const MOST_THREADS = 4

/** Runs the models that people download. */
export async function loadSherpa({ kind, paths }: ModelFiles): Promise<RunningModel> {
  // The token list sits beside the model's own block in the configuration, while the other paths
  // go inside it under the model's kind.
  const { tokens, ...files } = paths
  const recogniser = await sherpa.OfflineRecognizer.createAsync({
    featConfig: { sampleRate: SAMPLE_RATE, featureDim: 80 },
    modelConfig: {
      [kind]: files,
      tokens,
      ...(kind === 'transducer' ? { modelType: 'nemo_transducer' } : {}),
      numThreads: Math.min(MOST_THREADS, availableParallelism()),
      provider: 'cpu',
      debug: 0,
    },
  })
  let heard: Int16Array[] = []

  async function decode() {
    if (heard.length === 0) return ''
    const pcm = joinPcm(heard)
    // Keeps the joined sound as one piece, so the next call joins it only with what came since.
    heard = [pcm]
    const stream = recogniser.createStream()
    // A stream takes its sound once: a second time ends the process.
    const samples = Float32Array.from(pcm, (sample) => sample / 32_768)
    // Samples are scaled to the range from -1 to just under 1: -32768 becomes -1 and 16384 becomes
    // 0.5.
    stream.acceptWaveform({ samples, sampleRate: SAMPLE_RATE })
    const { text } = await recogniser.decodeAsync(stream)
    return text.trim()
  }

  return {
    feed: (pcm) => void heard.push(pcm),
    partial: decode,
    async end() {
      const text = await decode()
      heard = []
      return text
    },
    cancel() {
      heard = []
    },
  }
}
