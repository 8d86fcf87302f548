import type { JsonRecord } from '@shared/json/records'
import { WebSocket, WebSocketServer } from 'ws'
import { socketsOf, type OpenSocket } from '../socket'

/** One connection as the scripted server sees it. */
export interface ServerConnection {
  readonly path: string
  /** The next frame of the client, waiting for it when there is none yet. */
  next(): Promise<JsonRecord>
  /** Frames that have arrived and were not asked for. */
  unread(): JsonRecord[]
  send(...frames: unknown[]): void
  sendRaw(data: string | Uint8Array): void
  close(code?: number, reason?: string): void
  /** How the client or the network ended it. */
  readonly closed: Promise<{ code: number; reason: string }>
}

export interface SocketServer {
  readonly apiBase: string
  /** Opens real sockets; `settled` waits until they have nothing more to deliver. */
  readonly openSocket: OpenSocket
  /** The next connection, waiting for it when there is none yet. */
  accept(): Promise<ServerConnection>
  /** How many connections were made so far. */
  count(): number
  stop(): Promise<void>
}

/** Values that are waited for in the order in which they arrive. */
function createInbox<T>() {
  const values: T[] = []
  const waiting: ((value: T) => void)[] = []
  return {
    values,
    put(value: T) {
      const next = waiting.shift()
      if (next) next(value)
      else values.push(value)
    },
    take(): Promise<T> {
      const value = values.shift()
      if (value !== undefined) return Promise.resolve(value)
      return new Promise((resolve) => waiting.push(resolve))
    },
  }
}

/** A real WebSocket server whose answers the test writes itself. */
export async function startSocketServer(): Promise<SocketServer> {
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  await new Promise((resolve) => server.once('listening', resolve))
  const address = server.address()
  if (typeof address !== 'object' || !address) throw new Error('The server has no port.')
  const connections = createInbox<ServerConnection>()
  let count = 0

  server.on('connection', (socket, request) => {
    count += 1
    const frames = createInbox<JsonRecord>()
    socket.on('message', (data) => frames.put(JSON.parse(String(data)) as JsonRecord))
    connections.put({
      path: request.url ?? '',
      next: frames.take,
      unread: () => frames.values.splice(0),
      send: (...messages) => {
        for (const message of messages) socket.send(JSON.stringify(message))
      },
      sendRaw: (data) => socket.send(data),
      close: (code, reason) => (code === 1006 ? socket.terminate() : socket.close(code, reason)),
      closed: new Promise((resolve) => {
        socket.on('close', (code, reason) => resolve({ code, reason: String(reason) }))
      }),
    })
  })

  return {
    apiBase: `http://127.0.0.1:${address.port}/v1`,
    openSocket: socketsOf(WebSocket),
    accept: connections.take,
    count: () => count,
    stop() {
      for (const socket of server.clients) socket.terminate()
      return new Promise((resolve) => server.close(() => resolve()))
    },
  }
}
