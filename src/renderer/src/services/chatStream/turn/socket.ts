import { uniqueId } from '@shared/ids/uniqueId'
import type { StreamContext } from '../../loomwell/streamContext'
import { sessionSocketUrl, type Socket } from '../../sockets/socket'
import { normalizeChatStreamEvent, parseWebSocketMessage, type ChatStreamEvent } from '../events'
import { CHAT_STREAM_PATH } from '../frames'
import type { TurnInput } from './state'
import type { TurnRunner } from './step'

interface TurnSocket extends Pick<TurnRunner, 'connect' | 'disconnect' | 'authenticate' | 'send'> {
  current(): Socket | null
}

/** The connections of one turn, one at a time; only the current one is heard. */
export function createTurnSocket(
  { session, openSocket }: StreamContext,
  dispatch: (input: TurnInput) => void,
  /** Takes a frame that answers a control command. */
  answersControl: (event: ChatStreamEvent) => boolean,
): TurnSocket {
  let socket: Socket | null = null
  return {
    current: () => socket,
    connect() {
      socket = openSocket(sessionSocketUrl(session, CHAT_STREAM_PATH), {
        opened: () => dispatch({ type: 'opened', authenticationRequestId: uniqueId() }),
        received(data) {
          const event = normalizeChatStreamEvent(parseWebSocketMessage(data))
          const taken = event !== null && answersControl(event)
          dispatch({ type: 'received', event: taken ? null : event })
        },
        closed(code) {
          socket = null
          dispatch({ type: 'closed', code })
        },
      })
    },
    disconnect(code, reason) {
      socket?.close(code, reason)
      socket = null
    },
    authenticate: (request_id) =>
      void socket?.send({
        type: 'authenticate',
        request_id,
        access_token: session.accessToken(),
        stream_first_answers: 1,
        stream_first_reasoning: 1,
      }),
    send: (frame) => void socket?.send(frame),
  }
}
