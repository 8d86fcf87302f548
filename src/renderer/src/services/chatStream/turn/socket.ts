import { withTimeLimit } from '@shared/async/timeLimit'
import { uniqueId } from '@shared/ids/uniqueId'
import { hasNewerToken } from '@shared/session'
import type { StreamContext } from '../../loomwell/streamContext'
import { sessionSocketUrl, type Socket } from '../../sockets/socket'
import { normalizeChatStreamEvent, parseWebSocketMessage, type ChatStreamEvent } from '../events'
import { CHAT_STREAM_PATH } from '../frames'
import type { TurnInput } from './state'
import type { TurnRunner } from './step'

const REPLACE_TOKEN_MS = 30_000

interface TurnSocket extends Pick<
  TurnRunner,
  'connect' | 'disconnect' | 'authenticate' | 'replaceToken' | 'send'
> {
  /** The current connection while it is open. */
  open(): Socket | null
}

/** The connections of one turn, one at a time; only the current one is heard. */
export function createTurnSocket(
  { session, openSocket, clock }: StreamContext,
  dispatch: (input: TurnInput) => void,
  /** Takes a frame that answers a control command. */
  answersControl: (event: ChatStreamEvent) => boolean,
): TurnSocket {
  let socket: Socket | null = null
  let sentToken = ''
  return {
    open: () => (socket?.isOpen() ? socket : null),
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
      const answer = (replaced: boolean) => dispatch({ type: 'token-replaced', replaced, message })
      withTimeLimit(clock, REPLACE_TOKEN_MS, () => hasNewerToken(session, sentToken)).then(
        answer,
        () => answer(false),
      )
    },
    send: (frame) => void socket?.send(frame),
  }
}
