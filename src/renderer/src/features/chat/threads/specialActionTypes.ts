import type { ConnectPreparedResult } from '@shared/bridge'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { ApproveMode, ChatStreamEventMeta } from '@renderer/services/chatStream'
import type { ChatThreadKey } from './chatThread'

/** How the conversation on screen is being shortened. */
export interface CompactionState {
  readonly isCompacting: boolean
  /** The last time there was nothing to shorten, and nothing was written since. */
  readonly isUnchanged: boolean
}

export interface CompactionActions {
  readonly compaction: ReadableStore<CompactionState>
  /** Of the conversation on screen. What goes wrong with the request goes to whoever asked. */
  compactActiveConversation(instructions: string | null): Promise<void>
}

export interface QuickActionActions {
  /** Reads until the newest answer on screen has its suggestions. Returns a function that ends this. */
  awaitQuickActions(): () => void
}

/** What a person says to the calendar agent. */
export interface CalendarInput {
  prompt: string
  /** The same for every try, so that the deployment takes it once. */
  key: string
  inputKind: 'text' | 'voice'
  intent: 'automatic' | 'explicit_resume'
  conversationId: string | null
  approveMode?: ApproveMode
}

export interface CalendarActions {
  /**
   * Shows the conversation with the calendar agent: the named one, or the last one that is recent enough to
   * go on with, or else a new one.
   */
  openCalendarConversation(conversationId?: string): Promise<void>
  /** Brings back the chat from before, unless the person has opened another one. */
  leaveCalendarConversation(): void
  /**
   * Goes on with a new conversation when the one that the calendar chose has become old. What is being typed
   * goes along.
   */
  expireCalendarConversation(): void
  submitCalendarMessage(input: CalendarInput): Promise<ChatStreamEventMeta>
}

export interface NotificationFollowUp {
  conversationId: string
  prompt: string
}

export interface NotificationFollowUpResult {
  /** "queued": it waits for the end of the turn that runs there. */
  status: 'started' | 'queued'
  turnId?: string
  /** Resolves with the turn that answers the reply, and fails when there will be none. */
  completion: Promise<{ turnId: string }>
}

export interface NotificationActions {
  /**
   * Answers a notification in the conversation that it came from, whatever is on screen. The reply goes its
   * way also when nobody waits for it any more.
   */
  submitNotificationFollowUp(reply: NotificationFollowUp): Promise<NotificationFollowUpResult>
}

export interface LocalFolderOptions {
  companyWideSearch: boolean
  approveMode: ApproveMode
  /** A saved folder to use instead of asking for one. */
  shortcutId?: string
}

export interface LocalFolderActions {
  /** The threads for which a folder is being chosen. */
  readonly localFolderSetups: ReadableStore<ReadonlySet<ChatThreadKey>>
  /** Gives a new chat a folder of this computer. Null when there is nothing to tell. */
  setupLocalFolder(
    key: ChatThreadKey,
    options: LocalFolderOptions,
  ): Promise<ConnectPreparedResult | null>
}

/** What the buttons of a prepared PDF need to know of it. */
interface GeneratedPdfDraft {
  /** "chat" when it belongs to a conversation. */
  scopeType: string
  /** The conversation's id. */
  scopeId: string
  /** The file, once there is one. */
  currentPdf?: { downloadUrl: string; filename: string } | null
}

/** Failures are told by the window. */
export interface PdfDraftActions {
  finalizeGeneratedPdfDraft(draft: GeneratedPdfDraft): Promise<void>
  regenerateGeneratedPdfDraft(draft: GeneratedPdfDraft): void
  downloadGeneratedPdfDraft(draft: GeneratedPdfDraft): Promise<void>
}

/** What people do with chats besides talking in them. */
export interface SpecialActions
  extends
    CompactionActions,
    QuickActionActions,
    CalendarActions,
    NotificationActions,
    LocalFolderActions,
    PdfDraftActions {}
