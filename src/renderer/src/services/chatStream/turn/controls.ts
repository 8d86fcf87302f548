import { uniqueId } from '@shared/ids/uniqueId'
import type { StreamContext } from '../../loomwell/streamContext'
import type { Socket } from '../../sockets/socket'
import {
  commandOutcome,
  CONTROL_ACK_MS,
  isSteer,
  sendChatStreamCommand,
  UnansweredCommandError,
  type CommandTarget,
} from '../commands'
import type { ChatControlFunctions } from '../callbacks'
import { isDurable, type ChatStreamEvent, type ChatStreamEventMeta } from '../events'
import type { CancelTurn, SteerTurn } from '../frames'
import type { KnownTurn } from './state'

type LiveCommand = SteerTurn | CancelTurn

interface PendingControlCommand {
  command: LiveCommand
  target: CommandTarget
  settle(outcome: ChatStreamEventMeta | Error | Promise<ChatStreamEventMeta>): void
}

export interface LiveControls {
  /** Steering and cancelling of one turn, for as long as anyone holds them. */
  of(turn: KnownTurn): ChatControlFunctions
  /** Settles the command that a frame answers; false when it answers none. */
  answered(frame: ChatStreamEvent): boolean
  /** Fails what is still pending. Steering is not lost by it where it may be sent again. */
  end(message: string, resendSteers: boolean): void
}

export interface LiveControlsOptions {
  context: StreamContext
  /** The turn's socket while commands are acknowledged on it. */
  liveSocket(): Socket | null
  isFinished(): boolean
}

export function createLiveControls(options: LiveControlsOptions): LiveControls {
  const { context, liveSocket, isFinished } = options
  const pending = new Map<unknown, PendingControlCommand>()
  /** Commands that took too long; their answers concern nobody any more. */
  const overdue = new Set<unknown>()

  function sendLive(socket: Socket, command: LiveCommand, target: CommandTarget) {
    return new Promise<ChatStreamEventMeta>((resolve, reject) => {
      const requestId = uniqueId()
      const cancelTimeout = context.clock.after(CONTROL_ACK_MS, () => {
        overdue.add(requestId)
        settle(new UnansweredCommandError('Chat command timed out.'))
      })
      function settle(outcome: Parameters<PendingControlCommand['settle']>[0]) {
        cancelTimeout()
        pending.delete(requestId)
        if (outcome instanceof Error) reject(outcome)
        else resolve(outcome)
      }
      pending.set(requestId, { command, target, settle })
      socket.send({ ...command, request_id: requestId })
    })
  }

  /** On the turn's own socket where that is possible, else on one of its own. */
  function send(command: LiveCommand): Promise<ChatStreamEventMeta> {
    const target = { conversationId: command.conversation_id, turnId: command.turn_id }
    if (isFinished() && !isSteer(command)) {
      return Promise.reject(new Error('Chat turn already completed.'))
    }
    const socket = isFinished() ? null : liveSocket()
    return socket
      ? sendLive(socket, command, target)
      : sendChatStreamCommand(context, command, target)
  }

  return {
    of({ conversationId: conversation_id, turnId: turn_id }) {
      const target = { conversation_id, turn_id }
      return {
        steerTurn: (message, attachments = [], key = uniqueId()) =>
          send({
            type: 'steer_turn',
            idempotency_key: key,
            ...target,
            message,
            attachments,
          }),
        cancelTurn: (reason = 'user_requested') => send({ type: 'cancel_turn', ...target, reason }),
      }
    },
    answered(frame) {
      const isAnswer = frame.type === 'ack' || (frame.type === 'error' && !isDurable(frame))
      if (!isAnswer) return false
      const waiting = pending.get(frame.request_id)
      waiting?.settle(commandOutcome(waiting.command, waiting.target, frame))
      return waiting !== undefined || overdue.has(frame.request_id)
    },
    end(message, resendSteers) {
      for (const { command, target, settle } of pending.values()) {
        const resend = resendSteers && isSteer(command)
        settle(
          resend
            ? sendChatStreamCommand(context, command, target)
            : new UnansweredCommandError(message),
        )
      }
    },
  }
}
