/*
 * Serves recordings as WAV audio over HTTP on the loopback address, with support for seeking by
 * byte range. A random token made with the server object must come with each request, and info()
 * hands it out together with the port. A request passes the checks of host, token, method and path
 * in this order before its file is streamed. At most one server is remembered in `running`; a
 * failure or a stop clears it, and the next info() or start() opens another on a new port.
 */
import { randomBytes, timingSafeEqual } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { pipeline } from 'node:stream'
import type { RecordingServerInfo } from '@shared/bridge'
import type { Startable } from '@shared/startable'
import type { RecordingFolders } from './recordings/folders'

/** Any user of this machine may connect, and each connection takes one of the files that the program may open. */
const MAX_CONNECTIONS = 64
/**
 * Also the interval of the check itself, so a silent connection may last up to about twice as
 * long.
 */
const REQUEST_LIMIT_MS = 5_000

/** Plays recordings to the pages of this program, and to nobody else. */
export interface AudioServer extends Startable {
  /** Opens the server when none runs. */
  info(): Promise<RecordingServerInfo>
}

export function createAudioServer(folders: Pick<RecordingFolders, 'channelPath'>): AudioServer {
  const token = randomBytes(24).toString('hex')
  // Set before the port is known, so callers of info() that come meanwhile share one server and
  // one promise.
  let running: { server: Server; info: Promise<RecordingServerInfo> } | null = null

  function open() {
    const limits = {
      headersTimeout: REQUEST_LIMIT_MS,
      requestTimeout: REQUEST_LIMIT_MS,
      connectionsCheckingInterval: REQUEST_LIMIT_MS,
    }
    const server = createServer(limits, (request, response) => {
      // Arrives here when the URL or an escape in it is malformed, or when stat fails because the
      // file is gone.
      answer(request, response).catch(() => {
        // Once the headers are out the status cannot change, and only a broken connection shows
        // the failure.
        if (response.headersSent) response.destroy()
        else refuse(response)
      })
    })
    server.maxConnections = MAX_CONNECTIONS
    // A late error of an old server must not remove its successor, hence the comparison.
    const forget = () => {
      if (running?.server === server) running = null
    }
    const info = new Promise<RecordingServerInfo>((resolve, reject) => {
      server.once('error', reject)
      // Port 0 lets the system pick a free one.
      server.listen(0, '127.0.0.1', () => {
        const address = server.address()
        if (typeof address === 'object' && address) resolve({ port: address.port, token })
        else reject(new Error('recording server: unexpected address'))
      })
    })
    // Lets the next call try again after a failed start, and keeps the rejection from going
    // unhandled when nobody waits for it.
    info.catch(forget)
    server.on('error', (error) => {
      console.error('[recordingServer] the server failed', error)
      forget()
      server.close()
    })
    running = { server, info }
    return running
  }

  async function answer(request: IncomingMessage, response: ServerResponse) {
    // A web page whose host name resolves to this machine still sends that name here, and is
    // refused.
    if (!/^127\.0\.0\.1:\d+$/.test(request.headers.host ?? '')) return refuse(response)
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://127.0.0.1')
    // Checked before method and path, so a caller without the token gets the same 404 whatever it
    // asks for.
    if (!isSame(searchParams.get('token') ?? '', token)) return refuse(response)
    if (request.method !== 'GET' && request.method !== 'HEAD') {
      response.writeHead(405, { 'Content-Type': 'text/plain', Allow: 'GET, HEAD' })
      response.end('Method not allowed')
      return
    }
    // The path /recordings/a/mixed gives the id a and the channel mixed; a further segment lands
    // in `rest` and leads to a refusal.
    const [area, id, channel, ...rest] = pathname.split('/').filter(Boolean).map(decodeURIComponent)
    const path = folders.channelPath(id, channel)
    if (area !== 'recordings' || rest.length > 0 || !path) return refuse(response)
    const file = await stat(path)
    if (!file.isFile()) return refuse(response)
    sendSound(path, file.size, request, response)
  }

  return {
    start() {
      if (!running) open()
      return () => {
        // Closing only stops new connections; those still playing have to be ended separately.
        running?.server.close()
        running?.server.closeAllConnections()
        running = null
      }
    },
    info: () => (running ?? open()).info,
  }
}

/** A request without the token learns nothing about what exists. */
function refuse(response: ServerResponse) {
  response.writeHead(404, { 'Content-Type': 'text/plain' }).end('Not found')
}

const isSame = (given: string, expected: string) => {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)]
  // timingSafeEqual throws on unequal lengths, so these are compared first. Its duration does not
  // tell how much of a token was right.
  return a.length === b.length && timingSafeEqual(a, b)
}

function sendSound(
  path: string,
  size: number,
  { method, headers }: IncomingMessage,
  response: ServerResponse,
) {
  const range = parseRange(headers.range, size)
  if (range === 'unsatisfiable') {
    response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end()
    return
  }
  // The end is included, so the range 2-4 has a length of 3.
  response.writeHead(range ? 206 : 200, {
    'Content-Type': 'audio/wav',
    'Accept-Ranges': 'bytes',
    'Content-Length': range ? range.end - range.start + 1 : size,
    ...(range &&
      method === 'GET' && { 'Content-Range': `bytes ${range.start}-${range.end}/${size}` }),
  })
  // HEAD gets headers only, and an empty file needs no stream, as its last position would be -1.
  if (method === 'HEAD') response.end()
  // A player may close the connection early. A file that still grows is sent up to the announced length.
  else if (size === 0) response.end()
  else pipeline(createReadStream(path, range ?? { end: size - 1 }), response, () => {})
}

/** Both positions are included. */
interface ByteRange {
  start: number
  end: number
}

/** Null means the whole file, also when the header asks for anything but one range of bytes. */
function parseRange(header: string | undefined, size: number): ByteRange | 'unsatisfiable' | null {
  // A header that is missing or does not match leaves both strings empty, as does "bytes=-".
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(header?.trim() ?? '') ?? []
  if (!first && !last) return null
  // Without a first position the number is a length from the end: -3 of 10 bytes starts at 7, and
  // -50 at 0.
  const start = first ? Number(first) : Math.max(0, size - Number(last))
  const end = first && last ? Number(last) : size - 1
  // Digits too many for a number become Infinity and are refused. In an empty file no start is
  // below the size, so no range can be met.
  const isSound = Number.isFinite(start) && Number.isFinite(end) && start <= end && start < size
  // An end beyond the file is cut: 8-99 of 10 bytes becomes 8-9.
  return isSound ? { start, end: Math.min(end, size - 1) } : 'unsatisfiable'
}
