/** All sound inside the engine: 16 000 samples a second, one channel, 16 bit. */
export const SAMPLE_RATE = 16_000
export const SAMPLES_PER_MS = SAMPLE_RATE / 1000

export function joinPcm(chunks: readonly Int16Array[]): Int16Array {
  const joined = new Int16Array(chunks.reduce((length, chunk) => length + chunk.length, 0))
  let at = 0
  for (const chunk of chunks) {
    joined.set(chunk, at)
    at += chunk.length
  }
  return joined
}

/** Loudness from 0 to 1. */
export function loudness(pcm: Int16Array): number {
  if (pcm.length === 0) return 0
  let sum = 0
  for (const sample of pcm) sum += sample * sample
  return Math.sqrt(sum / pcm.length) / 32_768
}

/** Reads samples out of a stream whose chunks may end in the middle of one. */
export function createPcmReader(onPcm: (pcm: Int16Array) => void) {
  let rest: Buffer = Buffer.alloc(0)
  return (chunk: Buffer) => {
    const bytes = rest.length > 0 ? Buffer.concat([rest, chunk]) : chunk
    const count = bytes.length >> 1
    rest = bytes.subarray(count * 2)
    if (count === 0) return
    const pcm = new Int16Array(count)
    Buffer.from(pcm.buffer).set(bytes.subarray(0, count * 2))
    onPcm(pcm)
  }
}
