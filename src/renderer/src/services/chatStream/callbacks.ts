import type { JsonRecord } from '@shared/json/records'
import type { ChatAttachment } from '../loomwell/chatAttachment'
import type { ChatStreamActivity } from './activity'
import type { ChatStreamEventMeta } from './events'
import type { ChatStreamWarning, ChatWaitReason, TitledConversation } from './protocolState'

/** Null when there is nothing to report: the turn has ended or the stream was stopped. */
export type ChatConnectionStatus =
  | { state: 'connected'; authenticated?: never }
  | { state: 'connected'; authenticated: true; conversationId: string; turnId: string }
  | { state: 'reconnecting'; retryInSeconds: number }

/** Commands to one running turn; each resolves with the deployment's acknowledgement. */
export interface ChatControlFunctions {
  /** The key names the message, so that the turn takes it once however often it is sent. */
  steerTurn(
    message: string,
    attachments?: ChatAttachment[],
    key?: string,
  ): Promise<ChatStreamEventMeta>
  cancelTurn(reason?: string): Promise<ChatStreamEventMeta>
}

/**
 * Everything that a turn tells between the call and its result, in the order of the stream.
 * `onAck` and `onControlReady` come again after every reconnection and replay.
 */
export interface ChatStreamCallbacks {
  onAck?(meta: ChatStreamEventMeta): void
  /** Text to append to the answer. */
  onDelta?(delta: string, meta: ChatStreamEventMeta): void
  /** Text to append to the reasoning. */
  onThinkingDelta?(delta: string, meta: ChatStreamEventMeta): void
  onWarning?(warning: ChatStreamWarning, meta: ChatStreamEventMeta): void
  onActivity?(activity: ChatStreamActivity, meta: ChatStreamEventMeta): void
  onApprovalRequested?(proposalId: string, meta: ChatStreamEventMeta): void
  onWaiting?(meta: ChatStreamEventMeta, reason: ChatWaitReason): void
  /** The answer starts anew. */
  onAttemptReset?(message: string, meta: ChatStreamEventMeta, attempt?: number): void
  /** After a reset: the texts before the answer that the deployment has confirmed. */
  onPreambleHistory?(items: JsonRecord[], meta: ChatStreamEventMeta): void
  onTitle?(conversation: TitledConversation, meta: ChatStreamEventMeta): void
  /** A failure inside the turn, which goes on. */
  onError?(message: string, meta: ChatStreamEventMeta): void
  /** Once, when the turn's last event arrived; the call's result follows. */
  onTerminal?(
    source: 'conversation' | 'fetch',
    terminalStatus: string | null,
    assistantMessageId: string | null,
  ): void
  onControlReady?(controls: ChatControlFunctions): void
  onConnectionStatus?(status: ChatConnectionStatus | null): void
  /** Whether a successful turn deserves a desktop notice. */
  shouldNotifyOnSuccess?(): boolean
}
