import type { LiveAnswer, SentMessage, Transcript } from '@renderer/features/transcript'
import type { ChatConnectionStatus, ChatStreamCallbacks } from '@renderer/services/chatStream'
import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'

/**
 * - streaming: its end is not known yet
 * - stopped: by a person, for whom it is over
 * - failed: the deployment never took it up
 */
export type TurnStatus = 'streaming' | 'done' | 'stopped' | 'failed'

export interface TurnChange {
  messages?: Transcript
  status?: TurnStatus
  /** Null takes the last one back. */
  error?: string | null
  /** The turn takes messages. */
  canSteer?: boolean
  connectionStatus?: ChatConnectionStatus | null
}

/** Where a turn shows itself: a thread of the main chat, or the chat beside a document. */
export interface TurnPort {
  messages(): Transcript
  /** Changes everything in one step. */
  show(change: TurnChange): void
  /** Shows the conversation as the deployment has it, with the turn that is still followed. */
  renew(conversation: ChatConversation, followed: LiveAnswer | null, change: TurnChange): void
  /** Reads the conversation; null while the deployment has none. */
  read(signal: AbortSignal): Promise<ChatConversation | null>
  /** No turn is followed any more. */
  ended(): void
  /** A question was taken after its person had stopped it and asked another: maybe as a chat of its own. */
  takenLate?(question: SentMessage): void
  /** Somebody has deleted the conversation elsewhere. */
  gone?(): void
  /** Hears of every turn what no answer shows. */
  listener?: Pick<ChatStreamCallbacks, 'onAck' | 'onTitle' | 'onActivity' | 'shouldNotifyOnSuccess'>
}
