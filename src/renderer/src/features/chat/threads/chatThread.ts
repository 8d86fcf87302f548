import { uniqueId } from '@shared/ids/uniqueId'
import type {
  ApproveMode,
  ChatConnectionStatus,
  ChatStreamEventMeta,
} from '@renderer/services/chatStream'
import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import type { ComposerAttachment, Transcript } from '@renderer/features/transcript'

/** "local:" or "conversation:" and an id; a thread keeps its key for life. */
export type ChatThreadKey = string

/** A group of the conversation list: a project's id, or "unfiled" for those outside every project. */
export type ProjectTarget = string

export const UNFILED: ProjectTarget = 'unfiled'

/** "done-unread": the turn ended while another thread was on screen. */
export type ChatThreadStatus = 'idle' | 'streaming' | 'done-unread' | 'error' | 'cancelled'

/** What the conversation list marks. "waiting": for an approval. */
export type SidebarStatus =
  | Extract<ChatThreadStatus, 'streaming' | 'done-unread' | 'error'>
  | 'waiting'

/** Tells the sender of a message, once, whether the deployment has taken it. */
export interface MessageDelivery {
  /** The sender keeps the message itself until it is accepted: it never comes back as a draft. */
  isKeptBySender?: boolean
  onAccepted?(turn: Pick<ChatStreamEventMeta, 'turnId'>): void
  onRejected?(failure: unknown): void
}

/** A message written while a turn runs. */
export interface QueuedMessage {
  id: string
  text: string
  attachments: readonly ChatAttachment[]
  /** It is on its way to the running turn, and keeps its place until the turn has taken it. */
  isSteering: boolean
  /** The turn that it was sent to. */
  steeredTurnId?: string | null
  delivery?: MessageDelivery
}

/** What the window holds of one conversation: its transcript, its composer and its running turn. */
export interface ChatThread {
  readonly key: ChatThreadKey
  /** Null until the deployment knows the conversation. */
  readonly conversationId: string | null
  readonly projectTarget: ProjectTarget | null
  readonly approveMode: ApproveMode
  readonly companyWideSearch: boolean
  /** The deployment has told what its conversation holds. */
  readonly isRead: boolean
  /** The deployment had the conversation, and has it no more. What people write here begins another. */
  readonly isGone: boolean
  readonly messages: Transcript
  readonly draft: string
  readonly attachments: readonly ComposerAttachment[]
  readonly queuedMessages: readonly QueuedMessage[]
  readonly status: ChatThreadStatus
  /** The window left the thread in the middle of a turn, and has not heard since how that went on. */
  readonly isInterrupted: boolean
  /** What went wrong; null when nothing did. */
  readonly error: string | null
  /** The running turn takes messages. */
  readonly canSteer: boolean
  /** How the running turn is connected. */
  readonly connectionStatus: ChatConnectionStatus | null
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

/** For a thread that begins on this device. It keeps the key once the deployment knows the conversation. */
export const newLocalChatKey = (): ChatThreadKey => `local:${uniqueId()}`

/** The same for a conversation with the calendar agent, so that what was typed there comes back there. */
export const newCalendarChatKey = (): ChatThreadKey => `local:calendar-${uniqueId()}`

export const isCalendarChatKey = (key: string): boolean => key.startsWith('local:calendar-')

/** Lists name a chat by the key of its thread while the deployment has no conversation for it. */
export const isChatKey = (id: string): boolean => /^(local|conversation):/.test(id)

export const isLocalChatKey = (key: string): boolean => key.startsWith('local:')

export const conversationChatKey = (conversationId: string): ChatThreadKey =>
  `conversation:${conversationId}`

export const createChatThread = (
  fields: Pick<ChatThread, 'key'> & Partial<ChatThread>,
): ChatThread => ({
  conversationId: null,
  projectTarget: null,
  approveMode: 'auto_review',
  companyWideSearch: false,
  isRead: false,
  isGone: false,
  messages: [],
  draft: '',
  attachments: [],
  queuedMessages: [],
  status: 'idle',
  isInterrupted: false,
  error: null,
  canSteer: false,
  connectionStatus: null,
  pendingTitle: null,
  pendingTitleAttachmentId: null,
  localFolderSetupId: null,
  localFolderTitle: null,
  ...(isCalendarChatKey(fields.key) && { calendarSelection: 'automatic' }),
  ...fields,
})

export type ChatThreads = ReadonlyMap<ChatThreadKey, ChatThread>

/**
 * Changes one thread, made with the defaults when there is none yet. An updater that answers its
 * argument changes nothing: the threads stay the same object.
 */
export function updateChatThread(
  threads: ChatThreads,
  key: ChatThreadKey,
  update: (thread: ChatThread) => ChatThread,
  defaults: Partial<ChatThread> = {},
): ChatThreads {
  const current = threads.get(key) ?? createChatThread({ ...defaults, key })
  const next = update(current)
  return next === current ? threads : new Map(threads).set(key, next)
}

/** Threads that a window takes up again: their streams are gone, so no turn of theirs runs here. */
export const normalizeRestoredChatThreads = (threads: ChatThreads): ChatThreads =>
  new Map(Array.from(threads, ([key, thread]) => [key, restingThread(thread)]))

/** A message that was on its way to a turn may have arrived: it stays so until the deployment says. */
const restingThread = (thread: ChatThread): ChatThread =>
  thread.status === 'streaming'
    ? {
        ...thread,
        status: 'cancelled',
        isInterrupted: true,
        canSteer: false,
        connectionStatus: null,
        messages: thread.messages.filter(isKnownTo(thread)),
      }
    : thread

/** The answer to a question that has made no conversation yet is nowhere. */
const isKnownTo =
  ({ conversationId }: ChatThread) =>
  ({ kind }: Transcript[number]): boolean =>
    kind !== 'live' || conversationId !== null

export const threadHasUnsentContent = ({ draft, attachments }: ChatThread): boolean =>
  draft.trim() !== '' || attachments.length > 0

/** Null when it names no project: a conversation outside every project has the target "unfiled". */
export const projectIdOf = (target: ProjectTarget | null): string | null =>
  target === UNFILED ? null : target

export const targetOf = (projectId: string | null): ProjectTarget => projectId ?? UNFILED
