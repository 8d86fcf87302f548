import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { NavigateOptions } from '@renderer/kit/router/pageHistory'
import type { ApproveMode, ReasoningEffort } from '@renderer/services/chatStream'
import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import type { ChatThread, ChatThreadKey, MessageDelivery, ProjectTarget } from './chatThread'
import type { ComposerAttachment } from '@renderer/features/transcript'
import type { SpecialActions } from './specialActionTypes'
import type { ChatProject } from '@renderer/services/loomwell/chats/chatProject'
import type { ConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'

export interface ChatThreadState {
  readonly activeChatKey: ChatThreadKey | null
  /** Where the composer writes while no thread is active. */
  readonly fallbackComposerChatKey: ChatThreadKey
  readonly chatThreads: ReadonlyMap<ChatThreadKey, ChatThread>
  readonly conversationIdToKey: ReadonlyMap<string, ChatThreadKey>
  /** What the deployment lists; threads it does not know yet are no part of it. */
  readonly chatConversations: readonly ConversationSummary[]
  /** Where each group's next older page begins; null after the last. */
  readonly chatConversationNextCursors: ReadonlyMap<ProjectTarget, string | null>
  readonly loadingConversationPageTargets: ReadonlySet<ProjectTarget>
  readonly isLoadingChatHistory: boolean
  /** The deployment has said which conversations there are. Until then an empty list means nothing. */
  readonly isChatHistoryKnown: boolean
}

/** The part of it that a window puts away when it shows another deployment. */
export type ChatSessionSnapshot = Pick<
  ChatThreadState,
  | 'activeChatKey'
  | 'fallbackComposerChatKey'
  | 'chatThreads'
  | 'conversationIdToKey'
  | 'chatConversations'
  | 'chatConversationNextCursors'
  | 'isChatHistoryKnown'
>

export interface NewChatOptions {
  /** Moves a new chat that nobody has sent yet to the chosen project instead of starting another. */
  retargetPendingThread?: boolean
  /** Where the chat belongs, instead of the chosen project. */
  target?: ProjectTarget | null
  /** Leaves the person where they are. */
  isUnseen?: boolean
}

/** A message on its way to an agent. */
export interface OutgoingMessage {
  text: string
  attachments?: readonly ChatAttachment[]
  /** The thread on screen unless another is named. */
  key?: ChatThreadKey
  /** A person has written it there: the composer is emptied. Nothing else may do that. */
  isFromComposer?: boolean
  /** Goes to the running turn instead of waiting for its end. */
  steers?: boolean
  approveMode?: ApproveMode
  reasoningEffort?: ReasoningEffort
  /** The same for every try, so that the deployment takes it once. */
  idempotencyKey?: string
  delivery?: MessageDelivery

  // Of a new conversation only
  title?: string | null
  companyWideSearch?: boolean
}

/** What happens between people and the agents of the main chat. */
export interface ChatTurnActions {
  /** Sends the message, or queues it while a turn runs. Returns whether it was taken. */
  submitChat(message: OutgoingMessage): boolean
  /** Hands a queued message to the running turn. Returns whether it is on its way. */
  steerQueuedMessage(key: ChatThreadKey, id: string): boolean
  removeQueuedMessage(key: ChatThreadKey, id: string): void
  /** Sends what is held back after a stop or a failure. */
  sendQueuedMessages(key: ChatThreadKey): void
  /** In the thread on screen, as everything below. */
  stopChatGeneration(): Promise<void>
  /** Only the latest answer can be produced again. Returns whether it begins. */
  regenerateAssistantMessage(messageId: string): boolean
  /** Only the latest question can be edited. */
  editUserMessage(messageId: string, text: string): boolean
}

/** What people do with conversations and their composers. */
interface ConversationActions {
  /** Returns the key of its thread, which comes on screen. */
  startNewChat(options?: NewChatOptions): ChatThreadKey
  /** Takes a conversation's id, or the key of a thread that the deployment does not know yet. */
  openChatConversation(id: string, options?: NavigateOptions): Promise<void>
  /** Reads the conversation that was opened last once more, if it could not be read. */
  retryOpening(): Promise<void>
  /** The chat on screen may have gone on in another window, or on another device. */
  catchUp(): Promise<void>
  setComposerDraft(key: ChatThreadKey, draft: Update<string>): void
  setComposerAttachments(
    key: ChatThreadKey,
    attachments: Update<readonly ComposerAttachment[]>,
  ): void
  /** Keeps who approves what the agent does: chosen for a new chat, or told by the deployment. */
  setApproveMode(key: ChatThreadKey, mode: ApproveMode): void
  /** Only of a chat that has not begun; then it stays as it is. */
  setCompanyWideSearch(key: ChatThreadKey, isOn: boolean): void

  refreshChatConversations(): Promise<void>
  loadMoreChatConversations(target: ProjectTarget): Promise<void>
  /** Null moves it out of every project. */
  moveConversation(conversationId: string, projectId: string | null): Promise<void>
  renameConversation(conversationId: string, title: string): Promise<void>
  deleteConversation(id: string): Promise<void>
}

/** The main chat's threads and the list of conversations. It lives as long as the window. */
export interface ChatThreadController extends ChatTurnActions, ConversationActions, SpecialActions {
  readonly store: ReadableStore<ChatThreadState>

  snapshotChatSession(): ChatSessionSnapshot
  /** Null restores an empty chat. */
  restoreChatSession(snapshot: ChatSessionSnapshot | null): void
  /** Takes back what waits to be sent for somebody else, who hears of it: its person signs out. */
  rejectReplies(): void
}

export type Update<Value> = Value | ((current: Value) => Value)

export interface ChatProjectState {
  /** By name. */
  readonly chatProjects: readonly ChatProject[]
  readonly isLoadingChatProjects: boolean
  /** The deployment has said which projects there are. Until then an empty list means nothing. */
  readonly areChatProjectsKnown: boolean
  /** Where new chats go; null while nobody has chosen. */
  readonly activeChatProjectTarget: ProjectTarget | null
  /** Rises whenever somebody asks for the form that creates a project. */
  readonly projectCreationRequestId: number
}

export type ChatProjectSnapshot = Pick<
  ChatProjectState,
  'chatProjects' | 'areChatProjectsKnown' | 'activeChatProjectTarget'
>

/** The projects that group conversations. What a form asks for fails into the form. */
export interface ChatProjectController {
  readonly store: ReadableStore<ChatProjectState>

  selectChatProjectTarget(target: ProjectTarget | null): void
  refreshChatProjects(): Promise<void>
  startProjectCreation(): void
  createProject(name: string): Promise<void>
  renameProject(projectId: string, name: string): Promise<void>
  /** Null clears them. */
  updateProjectInstructions(projectId: string, instructions: string | null): Promise<void>
  /** Its conversations stay, outside every project. */
  deleteChatProject(projectId: string): Promise<void>

  snapshotChatProjects(): ChatProjectSnapshot
  /** Null restores an empty list. */
  restoreChatProjects(snapshot: ChatProjectSnapshot | null): void
}
