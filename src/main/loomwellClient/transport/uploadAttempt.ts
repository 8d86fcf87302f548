import { anySignal } from '@shared/async/anySignal'
import { AnswerTooLongError, MAX_ANSWER_BYTES } from '@shared/loomwellProtocol'
import { systemClock, type Clock } from '@shared/time/clock'
import { once } from 'node:events'
import * as http from 'node:http'
import * as https from 'node:https'
import type { Socket } from 'node:net'
import { UploadStallError } from './errors'

export interface UploadAttempt {
  url: string
  method: string
  /** A later one replaces an earlier one of the same name in other letter case. */
  headers: Record<string, string>
  /** Each chunk is on its way before the next one is asked for, so they may share their memory. */
  body: Iterable<Uint8Array> | AsyncIterable<Uint8Array>
  /** The longest time in which nothing moves. */
  stallTimeoutMs: number
  /** The longest time for the whole attempt. */
  maxMs: number
  clock?: Clock
  /** Ends the attempt from outside. */
  signal?: AbortSignal
  /** Throws when nothing may be sent to the server with this address, whatever its name is. */
  mayConnectTo?: (address: string) => void
  onProgress: (bytesSent: number) => void
}

export interface UploadAnswer {
  status: number
  text: string
}

export const UPLOAD_STALL_TIMEOUT_MS = 30_000

/** A timer that starts anew with every sign of life. */
export function createStallWatchdog(clock: Clock, ms: number, onStall: () => void) {
  let cancel = () => {}
  return {
    reset() {
      cancel()
      cancel = clock.after(ms, onStall)
    },
    clear: () => cancel(),
  }
}

/**
 * Sends a body once, holding no more of it than the connection takes, and returns what came back.
 * Fails with the connection's own error, or with an `UploadStallError`.
 */
export async function sendUploadOnce(upload: UploadAttempt): Promise<UploadAnswer> {
  const { stallTimeoutMs, maxMs, clock = systemClock } = upload
  const end = new AbortController()
  const endWith = (message: string) => () => end.abort(new UploadStallError(message))
  const signal = anySignal(end.signal, upload.signal)
  const request = openRequest(upload, signal)
  const stall = createStallWatchdog(
    clock,
    stallTimeoutMs,
    endWith(`Upload stalled — no data flowed for ${Math.round(stallTimeoutMs / 1000)}s.`),
  )
  const cancelCeiling = clock.after(
    maxMs,
    endWith(`Upload exceeded the ${Math.round(maxMs / 60_000)} minute ceiling.`),
  )
  try {
    stall.reset()
    upload.onProgress(0)
    // A body that cannot be read ends the request; a lost connection is reported by the request itself.
    writeBody(request, upload, stall.reset).catch((failure) => request.destroy(failure))
    // A request without a connection hears of the signal only when it has one.
    const [response] = (await once(request, 'response', { signal })) as [http.IncomingMessage]
    return await readAnswer(response, stall.reset)
  } catch (failure) {
    throw signal.aborted ? signal.reason : failure
  } finally {
    stall.clear()
    cancelCeiling()
    request.destroy()
  }
}

function openRequest({ url, method, headers, mayConnectTo }: UploadAttempt, signal: AbortSignal) {
  const address = new URL(url)
  const { request: open } = address.protocol === 'https:' ? https : http
  // Node.js makes an agent for this request alone, of the same class as the global one.
  const request = open(address, { method, headers, signal, agent: false })
  // Whoever waits for the answer hears of an error there; one that comes later concerns nobody.
  request.on('error', () => {})
  request.on('socket', (socket) => {
    readOnWhenWritingFails(socket)
    const judge = () => {
      try {
        mayConnectTo?.(socket.remoteAddress ?? '')
      } catch (refusal) {
        request.destroy(refusal instanceof Error ? refusal : undefined)
      }
    }
    // Before anything is written.
    if (socket.connecting) socket.once('connect', judge)
    else judge()
  })
  return request
}

/**
 * Whoever refuses a large body answers at once and hangs up. The platform gives up a socket on which writing
 * fails, and with it an answer that has arrived but was not read yet. Untold of the failure, it reads first,
 * and finds the end of the connection there.
 */
function readOnWhenWritingFails(socket: Socket) {
  type Done = (error?: Error | null) => void
  const unlessFailed =
    (done: Done): Done =>
    (error) =>
      error ? undefined : done()
  const { _write: write, _writev: writeMany } = socket
  socket._write = (chunk, encoding, done) => write.call(socket, chunk, encoding, unlessFailed(done))
  socket._writev = (chunks, done) => writeMany?.call(socket, chunks, unlessFailed(done))
}

/** Writes each chunk when the connection has taken the one before. */
async function writeBody(
  request: http.ClientRequest,
  { body, onProgress }: UploadAttempt,
  onLife: () => void,
) {
  let bytesSent = 0
  let giveUp = (_reason: Error) => {}
  request.once('close', () => giveUp(new Error('The connection was closed.')))
  for await (const chunk of body) {
    await new Promise<void>((resolve, reject) => {
      giveUp = reject
      request.write(chunk, (error) => (error ? reject(error) : resolve()))
    })
    bytesSent += chunk.length
    onLife()
    onProgress(bytesSent)
  }
  request.end()
}

async function readAnswer(
  response: http.IncomingMessage,
  onLife: () => void,
): Promise<UploadAnswer> {
  onLife()
  let text = ''
  for await (const chunk of response.setEncoding('utf8')) {
    onLife()
    text += chunk
    if (text.length > MAX_ANSWER_BYTES) throw new AnswerTooLongError()
  }
  return { status: response.statusCode ?? 0, text }
}
