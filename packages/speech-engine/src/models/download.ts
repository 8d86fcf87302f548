import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { open, rename, rm, stat } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { backoff } from '@shared/time/backoff'
import { sleep, type Clock } from '@shared/time/clock'
import { SpeechError } from '../protocol/speechError'
import type { ModelFile } from './modelRecord'

const WAIT = { baseMs: 500, maxExponent: 6, ceilingMs: 30_000 }
/** A network that is away for longer than this is given up. */
const PATIENCE_MS = 30 * 60_000
const STALL_MS = 30_000

/** The server refuses, or sends something else than was asked for: another try brings nothing. */
const refused = (message: string) => new SpeechError(message, 'download-failed')

/** Waiting for the network would not help here. */
const refuseToSave = () => {
  throw refused('The speech model cannot be saved. The disk may be full.')
}

export interface DownloadOptions {
  clock: Clock
  signal: AbortSignal
  onBytes(bytes: number): void
}

/**
 * Brings a file beside its place, resuming where a lost connection left off, and puts it in place only when
 * it is what the catalogue promises. Resolves with its sum and its size.
 */
export async function downloadFile(
  file: ModelFile,
  path: string,
  options: DownloadOptions,
): Promise<{ sha256: string; bytes: number }> {
  const part = `${path}.part`
  const { clock, signal } = options
  // The download before this one got further than this file.
  if ((await sizeOf(path)) > 0) return { sha256: await sumOf(path), bytes: await sizeOf(path) }
  let lastProgress = clock.monotonic()
  for (let attempt = 0; ; attempt += 1) {
    const before = await sizeOf(part)
    try {
      await fetchRest(file, part, before, options)
      break
    } catch (error) {
      signal.throwIfAborted()
      if (error instanceof SpeechError) throw error
      if ((await sizeOf(part)) > before) {
        attempt = 0
        lastProgress = clock.monotonic()
      }
      if (clock.monotonic() - lastProgress > PATIENCE_MS) {
        throw refused('The speech model could not be downloaded. Check the network and try again.')
      }
      await sleep(clock, backoff(attempt, WAIT), signal)
    }
  }
  const sha256 = await sumOf(part)
  if (file.sha256 !== undefined && file.sha256.toLowerCase() !== sha256) {
    await rm(part, { force: true })
    throw refused('The download was damaged. Try again.')
  }
  await rename(part, path)
  return { sha256, bytes: await sizeOf(path) }
}

async function fetchRest(
  { url }: ModelFile,
  part: string,
  from: number,
  { signal, onBytes }: DownloadOptions,
) {
  const stall = new AbortController()
  const watch = setTimeout(() => stall.abort(new Error('The connection stalled.')), STALL_MS)
  try {
    const answer = await fetch(url, {
      // A compressed answer could not be resumed.
      headers: {
        'accept-encoding': 'identity',
        ...(from > 0 ? { range: `bytes=${from}-` } : {}),
      },
      signal: AbortSignal.any([signal, stall.signal]),
    })
    // All of it was there already.
    if (answer.status === 416 && from > 0) return onBytes(from)
    if (answer.status >= 500 || answer.status === 429) throw new Error(`Status ${answer.status}`)
    if (!answer.ok || !answer.body) {
      throw refused(`The speech model is not available (status ${answer.status}).`)
    }
    const start = answer.status === 206 ? from : 0
    const length = Number(answer.headers.get('content-length'))
    let size = start
    const output = await open(part, start > 0 ? 'a' : 'w').catch(refuseToSave)
    try {
      onBytes(size)
      for await (const chunk of answer.body as AsyncIterable<Uint8Array>) {
        await output.writeFile(chunk).catch(refuseToSave)
        size += chunk.length
        watch.refresh()
        onBytes(size)
      }
    } finally {
      await output.close()
    }
    if (length > 0 && size < start + length) throw new Error('The connection was lost.')
  } finally {
    clearTimeout(watch)
  }
}

async function sumOf(path: string): Promise<string> {
  const hash = createHash('sha256')
  await pipeline(createReadStream(path), hash)
  return hash.digest('hex')
}

export const sizeOf = async (path: string): Promise<number> =>
  (await stat(path).catch(() => null))?.size ?? 0
