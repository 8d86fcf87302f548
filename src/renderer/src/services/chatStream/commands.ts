import { uniqueId } from '@shared/ids/uniqueId'
import { isRecord, textOf } from '@shared/json/records'
import type { StreamContext } from '../loomwell/streamContext'
import { hasNewerToken } from '../session/refusedToken'
import { sessionSocketUrl } from '../sockets/socket'
import {
  metaFromChatStreamEvent,
  parseWebSocketMessage,
  type ChatStreamEvent,
  type ChatStreamEventMeta,
} from './events'
import { CHAT_STREAM_PATH, type ControlCommand, type SteerTurn } from './frames'

/** A steer that reached a turn which no longer runs; its message can start the next turn. */
export class SteerMissedTurnError extends Error {
  override readonly name = 'SteerMissedTurnError'
}

export const isSteerMissedTurn = (failure: unknown): failure is SteerMissedTurnError =>
  failure instanceof SteerMissedTurnError

/** Nobody knows whether the deployment has taken the command. */
export class UnansweredCommandError extends Error {
  override readonly name: string = 'UnansweredCommandError'
}

export const isUnansweredCommand = (failure: unknown): failure is UnansweredCommandError =>
  failure instanceof UnansweredCommandError

export const isSteer = (command: ControlCommand): command is SteerTurn =>
  command.type === 'steer_turn'

/** The deployment has said no. Nothing has come of the command, however often it is sent. */
export class RefusedCommandError extends Error {
  override readonly name = 'RefusedCommandError'
}

export const isRefusedCommand = (failure: unknown): failure is RefusedCommandError =>
  failure instanceof RefusedCommandError

/** After these the same command may still succeed, or has done so already. */
const OPEN_OUTCOMES = [
  'backend_error',
  'command_outcome_unknown',
  'hollin_unavailable',
  'internal_error',
]

/** The conversation and turn that an acknowledgement must name; null where any will do. */
export interface CommandTarget {
  conversationId: string | null
  turnId: string | null
}

export const CONTROL_ACK_MS = 15_000

/** Whether an acknowledgement concerns the command's target. A steer may be admitted as another turn. */
function controlAckTargetsCommand(
  meta: ChatStreamEventMeta,
  command: ControlCommand,
  target: CommandTarget,
): boolean {
  if (!meta.conversationId || !meta.turnId) return false
  if (target.conversationId && meta.conversationId !== target.conversationId) return false
  if (!target.turnId || meta.turnId === target.turnId) return true
  return isSteer(command) && meta.disposition !== undefined
}

function controlCommandFailure(command: ControlCommand, frame: ChatStreamEvent): Error {
  const message = textOf(frame.message) ?? 'Chat command failed.'
  const code = textOf(frame.code)
  if (isSteer(command) && code === 'turn_not_running') return new SteerMissedTurnError(message)
  const isOpen = !code || frame.retryable === true || OPEN_OUTCOMES.includes(code)
  return isOpen ? new Error(message) : new RefusedCommandError(message)
}

/** What the server's answer means for the command: its acknowledgement, or why it failed. */
export function commandOutcome(
  command: ControlCommand,
  target: CommandTarget,
  answer: ChatStreamEvent,
): ChatStreamEventMeta | Error {
  if (answer.type === 'error') return controlCommandFailure(command, answer)
  const meta = metaFromChatStreamEvent(answer)
  const admitted = !isSubmission(command) || (meta.disposition && meta.acceptedAt !== undefined)
  return admitted && controlAckTargetsCommand(meta, command, target)
    ? meta
    : new Error('Chat command acknowledgement did not match the target turn.')
}

const isSubmission = (command: ControlCommand) => 'calendar_submission' in command

/** A token that the server refused. What was sent with it has not been read. */
class TokenRefusedError extends UnansweredCommandError {
  override readonly name = 'TokenRefusedError'
}

const UNANSWERED = 'Chat command socket closed before acknowledgement.'

/** Sends one command on a socket of its own and waits for its acknowledgement. */
export async function sendChatStreamCommand(
  context: StreamContext,
  command: ControlCommand,
  target: CommandTarget,
): Promise<ChatStreamEventMeta> {
  const accessToken = context.session.accessToken()
  try {
    return await sendOnce(context, command, target)
  } catch (failure) {
    const isOutdated =
      failure instanceof TokenRefusedError && (await hasNewerToken(context, accessToken))
    if (!isOutdated) throw failure
    return sendOnce(context, command, target)
  }
}

function sendOnce(
  { session, openSocket, clock }: StreamContext,
  command: ControlCommand,
  target: CommandTarget,
): Promise<ChatStreamEventMeta> {
  if (session.signal.aborted) return Promise.reject(new UnansweredCommandError(UNANSWERED))
  return new Promise((resolve, reject) => {
    const requestId = uniqueId()
    const authenticationId = uniqueId()
    let refused = false
    const cancelTimeout = clock.after(CONTROL_ACK_MS, () =>
      settle(new UnansweredCommandError('Chat command timed out.')),
    )
    const sendCommand = () => socket.send({ ...command, request_id: requestId })

    function authenticationAnswered({ type, capabilities }: ChatStreamEvent) {
      refused = type === 'error'
      if (refused || !isSubmission(command)) return
      if (isRecord(capabilities) && capabilities.calendar_conversations === 1) sendCommand()
      else settle(new RefusedCommandError('Calendar conversations need a newer Loomwell server.'))
    }

    const socket = openSocket(sessionSocketUrl(session, CHAT_STREAM_PATH), {
      opened() {
        const access_token = session.accessToken()
        socket.send({ type: 'authenticate', request_id: authenticationId, access_token })
        if (!isSubmission(command)) sendCommand()
      },
      received(data) {
        const frame = parseWebSocketMessage(data)
        if (!isRecord(frame) || (frame.type !== 'ack' && frame.type !== 'error')) return
        if (frame.request_id === requestId) settle(commandOutcome(command, target, frame))
        if (frame.request_id === authenticationId) authenticationAnswered(frame)
      },
      failed: () => settle(new UnansweredCommandError('Chat command socket failed.')),
      closed: lost,
    })
    session.signal.addEventListener('abort', lost)

    function lost() {
      settle(refused ? new TokenRefusedError(UNANSWERED) : new UnansweredCommandError(UNANSWERED))
    }
    function settle(outcome: ChatStreamEventMeta | Error) {
      cancelTimeout()
      session.signal.removeEventListener('abort', lost)
      const failed = outcome instanceof Error
      socket.close(1000, failed ? 'command-error' : 'command-complete')
      if (failed) reject(outcome)
      else resolve(outcome)
    }
  })
}
