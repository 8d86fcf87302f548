import type { ServerType } from '@hono/node-server'
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { WebSocketServer, type WebSocket } from 'ws'
import type { Person } from '../data/people.ts'
import type { Traffic } from '../http/traffic.ts'
import { newId } from '../ids.ts'

/** One socket as its handler sees it: frames are JSON both ways, and every one is logged. */
export interface Connection {
  send(frame: unknown): void
  onFrame(listener: (frame: unknown) => void): void
  onClose(listener: () => void): void
  close(code: number, reason: string): void
  /** Ends the socket after a last frame that says why. */
  refuse(code: string, frame: unknown): void
  /** Says whose token came, for the log and for the switches that pick sockets by person. */
  identify(owner: Person): void
}

/** Handles the sockets of one path, `/v1` included. */
export type SocketHandler = (connection: Connection) => void

interface Which {
  path?: string
  /** E-mail address. */
  owner?: string
}

export interface SocketServer {
  /** Ends open sockets with a close code; 1006 cuts the connection without one. */
  drop(code: number, which?: Which): void
  /** Refuses the next attempts to connect. */
  refuse(times: number): void
  /**
   * The sockets stay open, but no frame gets through until the returned function is called, or none of the
   * deployment's.
   */
  hang(lost?: 'all' | 'answers'): () => void
  /** Sends a frame as it is, whatever it says. */
  emit(frame: unknown, which?: Which): void
  readonly open: number
  attach(server: ServerType): void
}

interface OpenSocket {
  socket: WebSocket
  connection: Connection
  path: string
  owner: string | null
}

// How clients tell the reasons apart for which a socket ends.
const UNAUTHORIZED = 4401
const REFUSED = 1008

const parseFrame = (text: string): unknown => {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

export function createSocketServer(
  handlers: ReadonlyMap<string, SocketHandler>,
  traffic: Traffic,
): SocketServer {
  const upgrades = new WebSocketServer({ noServer: true })
  const openSockets = new Set<OpenSocket>()
  let refusals = 0
  let lost: 'all' | 'answers' | null = null

  const chosen = ({ path, owner }: Which = {}) =>
    [...openSockets].filter(
      (each) => (!path || each.path === path) && (!owner || each.owner === owner),
    )

  function accept(socket: WebSocket, path: string, handle: SocketHandler) {
    const id = newId()
    const log = (from: 'client' | 'deployment', frame: unknown) =>
      traffic.frame({ path, socket: id, from, frame, owner: entry.owner })
    let receive = (_frame: unknown) => {}
    const connection: Connection = {
      send(frame) {
        if (lost) return
        log('deployment', frame)
        socket.send(JSON.stringify(frame))
      },
      onFrame(listener) {
        receive = listener
      },
      onClose: (listener) => void socket.on('close', listener),
      close: (code, reason) => socket.close(code, reason),
      refuse(code, frame) {
        connection.send(frame)
        socket.close(code === 'unauthorized' ? UNAUTHORIZED : REFUSED, code)
      },
      identify(owner) {
        entry.owner = owner.email
      },
    }
    const entry: OpenSocket = { socket, connection, path, owner: null }
    openSockets.add(entry)
    socket.on('message', (data: Buffer) => {
      if (lost === 'all') return
      const frame = parseFrame(data.toString('utf8'))
      const logged = log('client', frame)
      try {
        receive(frame)
      } catch (error) {
        console.error(error)
        socket.close(1011)
      }
      // The first frame is what tells whose socket this is.
      logged.owner = entry.owner
    })
    socket.on('close', () => openSockets.delete(entry))
    handle(connection)
  }

  function upgrade(request: IncomingMessage, stream: Duplex, head: Buffer) {
    const path = new URL(request.url ?? '/', 'http://deployment').pathname
    const handle = handlers.get(path)
    if (!handle || refusals > 0) {
      if (handle) refusals -= 1
      const status = handle ? '503 Service Unavailable' : '404 Not Found'
      // Clients may hang up before they have read it.
      stream.on('error', () => {})
      stream.end(`HTTP/1.1 ${status}\r\nConnection: close\r\nContent-Length: 0\r\n\r\n`)
      return
    }
    upgrades.handleUpgrade(request, stream, head, (socket) => accept(socket, path, handle))
  }

  return {
    drop(code, which) {
      for (const { socket } of chosen(which)) {
        if (code === 1006) socket.terminate()
        else socket.close(code)
      }
    },
    refuse(times) {
      refusals = times
    },
    hang(frames = 'all') {
      lost = frames
      return () => {
        lost = null
      }
    },
    emit(frame, which) {
      for (const { connection } of chosen(which)) connection.send(frame)
    },
    get open() {
      return openSockets.size
    },
    attach: (server) => void server.on('upgrade', upgrade),
  }
}
