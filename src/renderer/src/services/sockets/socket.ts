import type { JsonRecord } from '@shared/json/records'
import type { Session } from '@shared/session'
import type { Clock } from '@shared/time/clock'

interface SocketListener {
  opened(): void
  received(data: unknown): void
  /** A close always follows. */
  failed?(): void
  closed(code: number): void
}

export interface Socket {
  /** Sends a frame as JSON text. Returns false, and sends nothing, while the socket is not open. */
  send(frame: JsonRecord): boolean
  /** Ends the socket; its listener hears nothing more. */
  close(code: number, reason: string): void
  isOpen(): boolean
}

export type OpenSocket = (url: string, listener: SocketListener) => Socket

/** What every stream needs of the platform. */
export interface SocketPlatform {
  openSocket: OpenSocket
  clock: Clock
}

/** What the browser's WebSocket and that of a Node.js test have in common. */
export interface WebSocketLike {
  readonly readyState: number
  send(text: string): void
  close(code?: number, reason?: string): void
  addEventListener(type: 'open' | 'error', listener: () => void): void
  addEventListener(type: 'message', listener: (event: { data: unknown }) => void): void
  addEventListener(type: 'close', listener: (event: { code: number }) => void): void
}

const OPEN = 1

/** Opens sockets with the platform's own WebSocket class. */
export const socketsOf =
  (WebSocketClass: new (url: string) => WebSocketLike): OpenSocket =>
  (url, listener) => {
    const socket = new WebSocketClass(url)
    let ended = false
    socket.addEventListener('open', () => {
      if (!ended) listener.opened()
    })
    socket.addEventListener('message', ({ data }) => {
      if (!ended) listener.received(data)
    })
    socket.addEventListener('error', () => {
      if (!ended) listener.failed?.()
    })
    socket.addEventListener('close', ({ code }) => {
      if (ended) return
      ended = true
      listener.closed(code)
    })
    const isOpen = () => !ended && socket.readyState === OPEN
    return {
      isOpen,
      send(frame) {
        if (!isOpen()) return false
        socket.send(JSON.stringify(frame))
        return true
      },
      close(code, reason) {
        if (ended) return
        ended = true
        socket.close(code, reason)
      },
    }
  }

/** A stream's address. It belongs to the session's own deployment, whatever the window shows by now. */
export const sessionSocketUrl = (session: Session, path: string): string =>
  session.apiBase.replace(/^http/i, 'ws') + path
