import type { ApproveMode, ChatThreadFailure } from '@renderer/services/chatStream'
import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import type { ChatMessage } from '../chatMessage'
import type { ComposerAttachment } from '../composerAttachment'

/** "local:" or "conversation:" and an id; a thread keeps its key for life. */
export type ChatThreadKey = string

/** A group of the conversation list: a project's id, or "unfiled" for those outside every project. */
export type ProjectTarget = string

export const UNFILED: ProjectTarget = 'unfiled'

/** "done-unread": the turn ended while another thread was on screen. */
export type ChatThreadStatus = 'idle' | 'streaming' | 'done-unread' | 'error' | 'cancelled'

/** The statuses that the conversation list marks. */
export type SidebarStatus = Extract<ChatThreadStatus, 'streaming' | 'done-unread' | 'error'>

/** A message written while a turn runs. */
export interface QueuedMessage {
  id: string
  text: string
  attachments: readonly ChatAttachment[]
  /** The answer to a notification that it carries. */
  submissionId?: string
}

/** What the window holds of one conversation: its transcript, its composer and its running turn. */
export interface ChatThread {
  readonly key: ChatThreadKey
  /** Null until the deployment knows the conversation. */
  readonly conversationId: string | null
  readonly projectTarget: ProjectTarget | null
  readonly approveMode: ApproveMode
  readonly companyWideSearch: boolean
  readonly messages: readonly ChatMessage[]
  readonly draft: string
  readonly attachments: readonly ComposerAttachment[]
  readonly queuedMessages: readonly QueuedMessage[]
  readonly status: ChatThreadStatus
  readonly error: ChatThreadFailure | null
  readonly activeTurnId: string | null
  /** Names the stream that owns the running turn. */
  readonly generationId: string | null
  /** Rises whenever the composer is emptied for the person. */
  readonly composerResetEpoch: number
  /** The title that the conversation gets with its first turn, and the attachment that brought it. */
  readonly pendingTitle: string | null
  readonly pendingTitleAttachmentId: string | null
  /** The conversation that was prepared on the deployment for a local folder. */
  readonly localFolderSetupId: string | null
  readonly localFolderTitle: string | null

  // Only in conversations with the calendar agent
  readonly calendarSelection?: 'automatic' | 'explicit_resume'
  readonly calendarAcceptedAt?: string
}
