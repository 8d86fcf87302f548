/*
 * Holds the current connection of a turn and translates what happens on it into inputs for the
 * reducer. Opening, frames and closing are dispatched, while the runner's calls go the other way.
 * The token last sent is remembered, so that a refusal can be checked against the session's
 * present one.
 */
import { uniqueId } from '@shared/ids/uniqueId'
import type { StreamContext } from '../../loomwell/streamContext'
import { hasNewerToken } from '../../session/refusedToken'
import { sessionSocketUrl, type Socket } from '../../sockets/socket'
import { normalizeChatStreamEvent, parseWebSocketMessage, type ChatStreamEvent } from '../events'
import { CHAT_STREAM_PATH } from '../frames'
import type { TurnInput } from './state'
import type { TurnRunner } from './step'

interface TurnSocket extends Pick<
  TurnRunner,
  'connect' | 'disconnect' | 'authenticate' | 'replaceToken' | 'send'
> {
  /** The current connection while it is open. */
  open(): Socket | null
}

/** The connections of one turn, one at a time; only the current one is heard. */
export function createTurnSocket(
  context: StreamContext,
  dispatch: (input: TurnInput) => void,
  /** Takes a frame that answers a control command. */
  answersControl: (event: ChatStreamEvent) => boolean,
): TurnSocket {
  const { session, openSocket } = context
  let socket: Socket | null = null
  let sentToken = ''
  return {
    open: () => (socket?.isOpen() ? socket : null),
    connect() {
      socket = openSocket(sessionSocketUrl(session, CHAT_STREAM_PATH), {
        // Every connection gets a fresh id, so an answer meant for an earlier one cannot
        // authenticate it.
        opened: () => dispatch({ type: 'opened', authenticationRequestId: uniqueId() }),
        received(data) {
          const event = normalizeChatStreamEvent(parseWebSocketMessage(data))
          const taken = event !== null && answersControl(event)
          // A frame taken by the controls is still dispatched, as null, so the turn learns that
          // the server has spoken.
          dispatch({ type: 'received', event: taken ? null : event })
        },
        closed(code) {
          // Cleared before the dispatch, whose effects may already connect again; clearing it
          // afterwards would drop the new socket.
          socket = null
          dispatch({ type: 'closed', code })
        },
      })
    },
    disconnect(code, reason) {
      socket?.close(code, reason)
      socket = null
    },
    authenticate(request_id) {
      sentToken = session.accessToken()
      socket?.send({
        type: 'authenticate',
        request_id,
        access_token: sentToken,
        stream_first_answers: 1,
        stream_first_reasoning: 1,
      })
    },
    replaceToken(message) {
      void hasNewerToken(context, sentToken).then((replaced) =>
        dispatch({ type: 'token-replaced', replaced, message }),
      )
    },
    // Without a connection the frame is dropped, not kept for the next one.
    send: (frame) => void socket?.send(frame),
  }
}
