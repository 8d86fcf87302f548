import { sleep, type Clock } from '@shared/time/clock'
import type { Session } from '@shared/session'
import {
  type ChatStreamEventMeta,
  type ChatStreams,
  isUnansweredCommand,
} from '@renderer/services/chatStream'
import type { SentText } from '@renderer/services/drafts/sentMessages'
import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import { laterMs } from './readUntil'

interface SteerHost {
  clock: Clock
  session: Pick<Session, 'signal'>
  chatStreams: Pick<ChatStreams, 'sendChatStreamCommand'>
}

export interface SteeringMessage {
  /** The turn takes what has this name once. */
  key: string
  text: string
  attachments: readonly ChatAttachment[]
}

/**
 * Hands a message to a running turn. When the receipt is lost, the turn may have taken it all the same: it is
 * sent under its name until the deployment has answered. `send` makes the first attempt.
 */
export async function deliverSteer(
  { chatStreams, clock, session }: SteerHost,
  turn: { conversationId: string; turnId: string },
  { key, text, attachments }: SteeringMessage,
  send?: () => Promise<ChatStreamEventMeta>,
): Promise<ChatStreamEventMeta> {
  const sendAgain = () =>
    chatStreams.sendChatStreamCommand(
      {
        type: 'steer_turn',
        idempotency_key: key,
        conversation_id: turn.conversationId,
        turn_id: turn.turnId,
        message: text,
        attachments: [...attachments],
      },
      turn,
    )
  for (let attempt = 0; ; attempt += 1) {
    try {
      return await (attempt === 0 && send ? send() : sendAgain())
    } catch (failure) {
      session.signal.throwIfAborted()
      if (!isUnansweredCommand(failure)) throw failure
    }
    await sleep(clock, laterMs(attempt), session.signal)
  }
}

/** Whether a turn has taken a message whose receipt was lost: it hears of it again, and takes it once. */
export async function hasTakenSteer(
  host: SteerHost,
  conversationId: string | null,
  { key, text, turnId }: SentText,
): Promise<boolean> {
  if (!conversationId || !turnId) return false
  try {
    await deliverSteer(host, { conversationId, turnId }, { key, text, attachments: [] })
    return true
  } catch {
    host.session.signal.throwIfAborted()
    return false
  }
}
