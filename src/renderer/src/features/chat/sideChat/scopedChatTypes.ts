import type { Session } from '@shared/session'
import type { Startable } from '@shared/startable'
import type { Clock } from '@shared/time/clock'
import type { NextFrame } from '@renderer/kit/lib/nextFrame'
import type { StoreApi } from 'zustand/vanilla'
import type { Transcript } from '@renderer/features/transcript'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { ChatConnectionStatus, ChatStreams } from '@renderer/services/chatStream'
import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import type { ChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { ConversationEvents } from '@renderer/services/loomwell/conversationRooms'
import type { OwnAttachments } from '../composer/attachments/attachmentStores'
import type { SteeringText } from '../threads/unacceptedMessages'

export interface ScopedChatSessionSnapshot {
  /** How far the pane is with finding its conversation. */
  readonly status: 'idle' | 'resolving' | 'ready' | 'error'
  readonly error: string | null
  readonly conversationId: string | null
  /** The newest ones, oldest first, and whatever older ones were loaded. */
  readonly messages: Transcript
  readonly messagesNextCursor: string | null
  readonly isLoadingMoreMessages: boolean
  /** A turn is being followed. */
  readonly isStreaming: boolean
  readonly canSteer: boolean
  /** What is on its way to the running turn. */
  readonly steering: readonly SteeringText[]
  /** How the running turn is connected. */
  readonly connectionStatus: ChatConnectionStatus | null
  /** "idle", "pending", "in_progress", "failed", or whatever else the deployment says. */
  readonly compactionState: string
  /** The last compaction found nothing to shorten. */
  readonly compactionNotice: 'unchanged' | null
}

/** For views without a session. */
export const EMPTY_SNAPSHOT: ScopedChatSessionSnapshot = {
  status: 'idle',
  error: null,
  conversationId: null,
  messages: [],
  messagesNextCursor: null,
  isLoadingMoreMessages: false,
  isStreaming: false,
  canSteer: false,
  steering: [],
  connectionStatus: null,
  compactionState: 'idle',
  compactionNotice: null,
}

export const NO_TURN = {
  isStreaming: false,
  canSteer: false,
  connectionStatus: null,
} satisfies Partial<ScopedChatSessionSnapshot>

/**
 * The chat beside one document, folder or agent, started by every view of it: that finds the path's conversation, or
 * what is new in it. A turn goes on while nobody looks.
 */
export interface ScopedChatSession extends Startable {
  readonly store: ReadableStore<ScopedChatSessionSnapshot>
  /** Of the message that is being written. */
  readonly attachments: OwnAttachments

  /** Finds what is new in the conversation, whatever goes on in the pane. */
  refresh(): Promise<void>
  /** Shows another conversation in the pane, such as a fork. */
  openConversation(conversationId: string): Promise<void>
  loadMoreMessages(): Promise<void>
  /** Deletes the conversation and begins a new one. */
  clear(): Promise<void>

  /** Returns whether a turn was started, as does the edit. */
  submit(text: string, attachments?: readonly ChatAttachment[], key?: string): boolean
  /** Only the latest question can be edited. */
  editUserMessage(messageId: string, text: string): boolean
  /** Sends the text to the running turn, or as a message of its own when the turn has just ended. */
  steer(text: string, attachments?: readonly ChatAttachment[]): Promise<void>
  stop(): Promise<void>
  /** Called after every turn, which may have changed the document. The latest caller alone is told. */
  registerOnTurnSettled(callback: () => void): () => void

  /** Has the deployment shorten the conversation. */
  compact(instructions: string | null): Promise<void>
}

/** What side chats need of the session and the page around them. */
export interface ScopedChatPorts {
  session: Pick<Session, 'signal'>
  client: Pick<
    ChatClient,
    | 'resolveScopedChatConversation'
    | 'getChatConversation'
    | 'deleteChatConversation'
    | 'compactChatConversation'
  >
  chatStreams: ChatStreams
  conversationEvents: Pick<ConversationEvents, 'subscribeToConversationChatEvents'>
  clock: Clock
  nextFrame: NextFrame
}

/** What the parts of one session share. */
export interface ScopedChatCore extends ScopedChatPorts {
  readonly path: string
  readonly store: StoreApi<ScopedChatSessionSnapshot>
}
