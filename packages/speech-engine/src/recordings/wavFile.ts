import { closeSync, fstatSync, openSync, readSync, writeSync } from 'node:fs'
import { SAMPLE_RATE } from '../audio/pcm'

export const WAV_HEADER_BYTES = 44

function header(samples: number): Buffer {
  const bytes = Buffer.alloc(WAV_HEADER_BYTES)
  bytes.write('RIFF', 0)
  bytes.writeUInt32LE(WAV_HEADER_BYTES - 8 + samples * 2, 4)
  bytes.write('WAVEfmt ', 8)
  bytes.writeUInt32LE(16, 16)
  bytes.writeUInt16LE(1, 20)
  bytes.writeUInt16LE(1, 22)
  bytes.writeUInt32LE(SAMPLE_RATE, 24)
  bytes.writeUInt32LE(SAMPLE_RATE * 2, 28)
  bytes.writeUInt16LE(2, 32)
  bytes.writeUInt16LE(16, 34)
  bytes.write('data', 36)
  bytes.writeUInt32LE(samples * 2, 40)
  return bytes
}

const bytesOf = (pcm: Int16Array) => Buffer.from(pcm.buffer, pcm.byteOffset, pcm.byteLength)

/** Writes sound to the disk as it comes. Whatever ends the engine, the file opens. */
export interface WavWriter {
  /** In samples. */
  readonly length: number
  append(pcm: Int16Array): void
  close(): void
}

export function createWavWriter(path: string): WavWriter {
  const file = openSync(path, 'w', 0o600)
  let length = 0
  let promised = 0
  const renewHeader = () => {
    promised = length
    writeSync(file, header(length), 0, WAV_HEADER_BYTES, 0)
  }
  renewHeader()
  return {
    get length() {
      return length
    },
    append(pcm) {
      writeSync(file, bytesOf(pcm), 0, pcm.byteLength, WAV_HEADER_BYTES + length * 2)
      length += pcm.length
      if (length - promised >= SAMPLE_RATE) renewHeader()
    },
    close() {
      renewHeader()
      closeSync(file)
    },
  }
}

/** Reads a file of our own form. Its size tells its length: a crash may have left an old header. */
export interface WavReader {
  readonly length: number
  read(from: number, to: number): Int16Array
  close(): void
}

export function openWav(path: string): WavReader {
  const file = openSync(path, 'r')
  return {
    get length() {
      return Math.max(0, (fstatSync(file).size - WAV_HEADER_BYTES) >> 1)
    },
    read(from, to) {
      const pcm = new Int16Array(Math.max(0, to - from))
      const count = readSync(file, bytesOf(pcm), 0, pcm.byteLength, WAV_HEADER_BYTES + from * 2)
      return pcm.subarray(0, count >> 1)
    },
    close: () => closeSync(file),
  }
}

/** Whether the file can be read as it is, without a converter. */
export function isOurForm(path: string): boolean {
  const file = openSync(path, 'r')
  try {
    const start = Buffer.alloc(WAV_HEADER_BYTES)
    readSync(file, start, 0, WAV_HEADER_BYTES, 0)
    const own = header(0)
    const isSame = (from: number, to: number) =>
      start.subarray(from, to).equals(own.subarray(from, to))
    return isSame(0, 4) && isSame(8, 40)
  } finally {
    closeSync(file)
  }
}
