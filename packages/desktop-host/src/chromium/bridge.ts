import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { RawData, WebSocket } from 'ws'
import type { BridgeCaller, HostBridge, HostWindow } from '../host'
import { createListeners, type Listeners } from '../listeners'
import { createFrameReader, writeFrames, type ProgramMessage } from '../wire'

/** The program's end of the connection to one window's page, whichever document it shows. */
export interface PageLink {
  /** Known to the window's own script alone. */
  address: Promise<string>
  /** Held while no page is connected, and lost with the window. */
  send(channel: string, payload: unknown[]): void
  /** Another page is on its way: what is sent from now on waits for it. */
  expectNextPage(): void
  close(): void
}

export interface BridgeServer extends HostBridge {
  /** Other requests to this server are never answered. */
  port: Promise<number>
  link(window: HostWindow): PageLink
  close(): void
}

type Handler = (caller: BridgeCaller, ...args: unknown[]) => unknown

/** More than the largest file that crosses as bytes. */
const MAX_MESSAGE_BYTES = 1024 ** 3

/** Pages reach the program over a socket on this machine that opens only to a window's own secret. */
export function createBridgeServer(origin: string): BridgeServer {
  const handlers = new Map<string, Handler>()
  const listeners = new Map<string, Listeners<[BridgeCaller, ...unknown[]]>>()
  const links = new Map<string, (socket: WebSocket) => void>()

  const http = createServer(() => {
    // Empty windows wait here for their first page.
  })
  let sockets: ReturnType<typeof createSocketServer> | undefined
  http.on('upgrade', async (request: IncomingMessage, socket, head) => {
    // A caller that has hung up must not end the program.
    socket.on('error', () => socket.destroy())
    const accept = links.get(request.url?.slice(1) ?? '')
    if (accept && sockets && request.headers.origin === origin) {
      const server = await sockets
      server.handleUpgrade(request, socket, head, accept)
    } else {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n')
    }
  })
  http.listen(0, '127.0.0.1')
  const port = once(http, 'listening').then(() => (http.address() as AddressInfo).port)

  async function answer(caller: BridgeCaller, channel: string, args: unknown[]): Promise<unknown> {
    const handler = handlers.get(channel)
    if (!handler) throw new Error(`Nothing answers on "${channel}".`)
    return handler(caller, ...args)
  }

  async function receive(window: HostWindow, message: unknown, reply: Reply) {
    if (!Array.isArray(message)) return
    const [kind, ...rest] = message as unknown[]
    const caller = { window: window.isDestroyed ? null : window, isTopFrame: true }
    if (kind === 'note') {
      const [channel, ...args] = rest
      listeners.get(String(channel))?.emit(caller, ...args)
    } else if (kind === 'request') {
      const [id, channel, ...args] = rest
      if (typeof id !== 'number') return
      try {
        const value = await answer(caller, String(channel), args)
        reply(value === undefined ? ['answer', id] : ['answer', id, value])
      } catch (error) {
        reply(['failure', id, error instanceof Error ? error.message : String(error)])
      }
    }
  }

  return {
    port,
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`"${channel}" has a handler already.`)
      handlers.set(channel, handler)
      return () => {
        if (handlers.get(channel) === handler) handlers.delete(channel)
      }
    },
    on(channel, listener) {
      const known = listeners.get(channel) ?? createListeners()
      listeners.set(channel, known)
      return known.add(listener)
    },
    link(window) {
      sockets ??= createSocketServer()
      const secret = randomBytes(32).toString('hex')
      let page: WebSocket | null = null
      let held: ProgramMessage[] = []

      links.set(secret, (socket) => {
        page?.terminate()
        page = socket
        const read = createFrameReader()
        const reply: Reply = (message) => {
          if (socket.readyState === socket.OPEN) write(socket, message)
        }
        socket.on('message', (data, isBinary) => {
          const message = read(isBinary ? bytesOf(data) : String(data))
          if (message) void receive(window, message, reply)
        })
        socket.on('error', () => socket.terminate())
        socket.on('close', () => {
          if (page === socket) page = null
        })
        const messages = held
        held = []
        for (const message of messages) write(socket, message)
      })

      return {
        address: port.then((number) => `ws://127.0.0.1:${number}/${secret}`),
        send(channel, payload) {
          const message: ProgramMessage = ['event', channel, ...payload]
          if (page) write(page, message)
          else held.push(message)
        },
        expectNextPage() {
          page = null
        },
        close() {
          links.delete(secret)
          held = []
          page?.terminate()
        },
      }
    },
    close() {
      void sockets?.then(({ clients }) => clients.forEach((socket) => socket.terminate()))
      http.close()
      http.closeAllConnections()
    },
  }
}

/** Loads when the first window is made, which opens meanwhile. */
async function createSocketServer() {
  const { WebSocketServer } = await import('ws')
  return new WebSocketServer({
    noServer: true,
    maxPayload: MAX_MESSAGE_BYTES,
    perMessageDeflate: false,
    skipUTF8Validation: true,
  })
}

type Reply = (message: ProgramMessage) => void

const write = (socket: WebSocket, message: ProgramMessage) =>
  writeFrames(message, (frame) => socket.send(frame))

/** A plain view of the same memory. */
function bytesOf(data: RawData): Uint8Array {
  const buffer = Array.isArray(data) ? Buffer.concat(data) : data
  return buffer instanceof ArrayBuffer
    ? new Uint8Array(buffer)
    : new Uint8Array(buffer.buffer, buffer.byteOffset, buffer.byteLength)
}
