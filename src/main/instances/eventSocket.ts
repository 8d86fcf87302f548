import https from 'node:https'
import WebSocket from 'ws'
import type { JsonRecord } from '@shared/json/records'
import { backoff } from '@shared/time/backoff'
import { every, type Clock } from '@shared/time/clock'

/** The one connection of a session to its deployment's events, kept open until it is closed. */
export interface EventSocket {
  /** Connects unless a connection stands or is being made. */
  open(): void
  close(): void
  /** Gives the present connection up for a new one, since it may be dead without knowing it. */
  renew(): void
  /** The deployment took the subscription: the next reconnect is quick again. */
  acknowledged(): void
}

export interface EventSocketOptions {
  /** Names the socket in the log. */
  tag: string
  clock: Clock
  url: () => string
  /** A connection stands; `send` returns false once it is gone again. */
  onOpen: (send: (frame: JsonRecord) => boolean) => void
  onMessage: (text: string) => void
  onLost: () => void
}

/** How long a connection may stay silent, first until it stands and then after each ping. */
const SILENCE_LIMIT_MS = 30_000
/** Events are short notices. Packed into a few kilobytes, a long one would keep the program busy for a minute. */
const MAX_EVENT_BYTES = 4 * 1024 ** 2
/** Windows follow a few times as many. */
const MAX_EVENTS_A_SECOND = 500
const RECONNECT = { baseMs: 1000, maxExponent: 4, ceilingMs: 15_000, jitter: 0.2 }

const reconnectBackoffMs = (attempt: number): number => backoff(attempt, RECONNECT)

export function createEventSocket(options: EventSocketOptions): EventSocket {
  const { tag, clock } = options
  let socket: WebSocket | null = null
  let isClosed = false
  let attempt = 0
  let cancelReconnect: (() => void) | null = null

  function open() {
    if (isClosed || socket) return
    let opened: WebSocket
    try {
      const url = options.url()
      const agent = url.startsWith('wss:') ? https.globalAgent : undefined
      opened = new WebSocket(url, { maxPayload: MAX_EVENT_BYTES, agent })
    } catch (error) {
      console.error(`${tag} WebSocket construction failed:`, error)
      reconnectLater()
      return
    }
    socket = opened
    endWhenSilent(opened, clock)
    readCalmly(opened, clock)
    // An earlier socket that still talks or closes late has no say any more.
    const whileCurrent = (listener: () => void) => () => {
      if (socket === opened) listener()
    }
    const send = (frame: JsonRecord) => {
      if (socket !== opened || opened.readyState !== WebSocket.OPEN) return false
      opened.send(JSON.stringify(frame))
      return true
    }
    opened.on(
      'open',
      whileCurrent(() => options.onOpen(send)),
    )
    opened.on('message', (data) => {
      if (socket === opened) options.onMessage(String(data))
    })
    const warn = () => console.warn(`${tag} WebSocket error (close will follow)`)
    opened.on('error', whileCurrent(warn))
    opened.on('close', whileCurrent(lost))
  }

  function lost() {
    socket = null
    console.info(`${tag} socket closed, scheduling reconnect (attempt ${attempt})`)
    options.onLost()
    reconnectLater()
  }

  function reconnectLater() {
    if (cancelReconnect) return
    cancelReconnect = clock.after(reconnectBackoffMs(attempt), () => {
      cancelReconnect = null
      open()
    })
    attempt += 1
  }

  return {
    open,
    acknowledged() {
      attempt = 0
    },
    renew: () => socket?.terminate(),
    close() {
      isClosed = true
      cancelReconnect?.()
      const closing = socket
      socket = null
      closing?.close(1000, 'session-stopped')
    },
  }
}

/** A network that is gone closes no connection: without this, events would stay away unnoticed. */
function endWhenSilent(socket: WebSocket, clock: Clock) {
  let isHeard = false
  const stop = every(clock, SILENCE_LIMIT_MS, () => {
    if (!isHeard) return socket.terminate()
    isHeard = false
    if (socket.readyState === WebSocket.OPEN) socket.ping()
  })
  for (const sign of ['open', 'message', 'ping', 'pong'] as const) {
    socket.on(sign, () => {
      isHeard = true
    })
  }
  socket.on('close', stop)
}

/**
 * A deployment may tell all of its past at once, or never stop. Whatever is too much waits on its side: here it would
 * fill the memory, and no window would be answered.
 */
function readCalmly(socket: WebSocket, clock: Clock) {
  let since = -Infinity
  let heard = 0
  let cancelPause = () => {}
  socket.on('message', () => {
    const now = clock.monotonic()
    if (now - since >= 1000) {
      since = now
      heard = 0
    }
    heard += 1
    if (heard < MAX_EVENTS_A_SECOND || socket.isPaused) return
    socket.pause()
    cancelPause = clock.after(1000, () => socket.resume())
  })
  socket.on('close', () => cancelPause())
}
