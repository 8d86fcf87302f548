import { parseJson, type JsonRecord } from '@shared/json/records'
import type { Session } from '@shared/session'
import { createEventBus } from '@renderer/kit/lib/eventBus'
import { hasNewerToken } from '../session/refusedToken'
import { returns, watchReturns } from '../session/returns'
import { watchSilence } from './silence'
import { sessionSocketUrl, type Socket, type SocketPlatform } from './socket'
import { countDown } from './waits'

const requests = createEventBus<Session>('loomwell:connect-now')

/** Connects at once whatever waits for its next attempt: somebody has asked for it. */
export const connectNow = (session: Session) => requests.dispatch(session)

export interface ReconnectingSocketConfig {
  session: Session
  /** Below the session's API base, for example "/events". */
  path: string
  /** The first frame of a connection, built anew each time from the session's newest token. */
  authFrame(accessToken: string): JsonRecord
  /** The wait before a reconnection; the attempts count from 0 since the last reset. */
  backoffMs(attempt: number): number
  /** The first frame has been sent. */
  onOpen?(handle: ReconnectingSocketHandle): void
  onMessage(message: unknown, handle: ReconnectingSocketHandle): void
  /** A message that is not JSON text, as it came. */
  onInvalidMessage?(data: unknown, handle: ReconnectingSocketHandle): void
  /** A connection has failed, or leads nowhere. The next one follows by itself. */
  onError?(): void
  /** Whole seconds until the next connection, at once and then every second. */
  onReconnectCountdown?(seconds: number): void
}

export interface ReconnectingSocketHandle {
  /** Sends on an open connection; otherwise the frame is dropped. */
  send(frame: JsonRecord): void
  /** Call it when the server has accepted the first frame. */
  resetBackoff(): void
  /** Call it when the server refuses the token of the first frame. The next connection brings the newest one. */
  replaceToken(): void
  /** Call it when the connection has lost something. The next one asks for it in its first frame. */
  reconnect(): void
  close(): void
  isOpen(): boolean
}

/**
 * A socket that listens for as long as a view needs it: it connects again after every close, always to
 * its session's own deployment, until its owner closes it or the session ends.
 */
export function openReconnectingLoomwellSocket(
  config: ReconnectingSocketConfig,
  { openSocket, clock }: SocketPlatform,
): ReconnectingSocketHandle {
  const { session } = config
  const tellReached = watchReturns(session.apiBase, clock)
  let socket: Socket | null = null
  let sentToken = ''
  let cancelReconnect: (() => void) | null = null
  let attempt = 0
  let closed = false

  const stopWaiting = () => {
    cancelReconnect?.()
    cancelReconnect = null
  }

  const handle: ReconnectingSocketHandle = {
    send: (frame) => void socket?.send(frame),
    isOpen: () => socket?.isOpen() ?? false,
    resetBackoff() {
      attempt = 0
      stopWaiting()
      tellReached(true)
    },
    replaceToken() {
      const refused = socket
      void hasNewerToken({ session, clock }, sentToken).then(() => {
        // Most servers have hung up themselves by now.
        if (socket === refused) handle.reconnect()
      })
    },
    reconnect() {
      if (!socket) return
      hangUp()
      scheduleReconnect()
    },
    close() {
      if (closed) return
      closed = true
      session.signal.removeEventListener('abort', handle.close)
      globalThis.window?.removeEventListener('online', startOver)
      stopListening()
      stopHearing()
      stopWaiting()
      hangUp()
    },
  }
  const silence = watchSilence(clock, () => {
    config.onError?.()
    handle.reconnect()
  })

  function hangUp() {
    silence.end()
    socket?.close(1000, 'app-socket-closed')
    socket = null
  }

  /** The machine has a network again, on which no connection of the last one lives. */
  function startOver() {
    stopWaiting()
    hangUp()
    attempt = 0
    connect()
  }

  /** Where anything else gets through again, this one need not wait, unless it has just been lost itself. */
  const stopListening = returns.listen((reached) => {
    if (reached !== session.apiBase || !cancelReconnect || attempt < 2) return
    stopWaiting()
    connect()
  })

  const stopHearing = requests.listen((asked) => {
    if (asked !== session || !cancelReconnect) return
    stopWaiting()
    connect()
  })

  function connect() {
    silence.begin()
    socket = openSocket(sessionSocketUrl(session, config.path), {
      opened() {
        silence.begin()
        sentToken = session.accessToken()
        socket?.send(config.authFrame(sentToken))
        config.onOpen?.(handle)
      },
      received(data) {
        const message = typeof data === 'string' ? parseJson(data) : undefined
        silence.heard(message)
        if (message) config.onMessage(message, handle)
        else config.onInvalidMessage?.(data, handle)
      },
      failed: () => config.onError?.(),
      closed() {
        silence.end()
        socket = null
        scheduleReconnect()
      },
    })
  }

  function scheduleReconnect() {
    if (closed || cancelReconnect) return
    tellReached(false)
    const wait = config.backoffMs(attempt)
    attempt += 1
    const retry = () => {
      cancelReconnect = null
      connect()
    }
    const { onReconnectCountdown } = config
    cancelReconnect = onReconnectCountdown
      ? countDown(clock, wait, onReconnectCountdown, retry)
      : clock.after(wait, retry)
    // The owner may have closed the handle when it was told of the wait.
    if (closed) stopWaiting()
  }

  if (session.signal.aborted) handle.close()
  else {
    session.signal.addEventListener('abort', handle.close)
    globalThis.window?.addEventListener('online', startOver)
    connect()
  }
  return handle
}
