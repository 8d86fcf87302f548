/*
 * Keeps a reconnecting socket to the chat stream and translates what happens to it into connection
 * statuses. Each authentication frame gets a request id of its own; an `ack` reports `connected`,
 * and the countdown to the next attempt reports `reconnecting`. Stopping reports null, then closes
 * the socket.
 */
import { uniqueId } from '@shared/ids/uniqueId'
import { isRecord } from '@shared/json/records'
import type { StreamContext } from '../loomwell/streamContext'
import { openReconnectingLoomwellSocket } from '../sockets/reconnectingSocket'
import { chatStreamBackoffMs } from '../sockets/waits'
import type { ChatConnectionStatus } from './callbacks'
import { CHAT_STREAM_PATH } from './frames'

/** Tells whether the chat stream can be reached, until the returned function is called. */
export function watchChatStream(
  context: StreamContext,
  report: (status: ChatConnectionStatus | null) => void,
): () => void {
  const socket = openReconnectingLoomwellSocket(
    {
      session: context.session,
      path: CHAT_STREAM_PATH,
      authFrame: (access_token) => ({ type: 'authenticate', request_id: uniqueId(), access_token }),
      backoffMs: chatStreamBackoffMs,
      onMessage(frame) {
        // An open socket is not enough: resetting the backoff before an `ack` would restart the
        // short delays for a deployment that accepts sockets but never acknowledges.
        if (!isRecord(frame) || frame.type !== 'ack') return
        socket.resetBackoff()
        report({ state: 'connected' })
      },
      onError: () => console.warn('[loomwell:chat-session] websocket error'),
      onReconnectCountdown: (retryInSeconds) => report({ state: 'reconnecting', retryInSeconds }),
    },
    context,
  )
  return () => {
    report(null)
    socket.close()
  }
}
