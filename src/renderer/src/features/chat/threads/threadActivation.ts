import type { StoreApi } from 'zustand/vanilla'
import type { Drafts } from '@renderer/services/drafts/createDrafts'
import { begunIn, draftedIn, keepDraft } from './threadDrafts'
import {
  conversationChatKey,
  createChatThread,
  newLocalChatKey,
  targetOf,
  threadHasUnsentContent,
  updateChatThread,
  type ChatThread,
  type ChatThreadKey,
  type ProjectTarget,
} from './chatThread'
import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import {
  type DocumentReaderController,
  closedDocumentReaderState,
} from '@renderer/features/documents'
import type {
  ChatProjectController,
  ChatThreadController,
  ChatThreadState,
} from './chatSessionTypes'

export interface ActivationPorts {
  project: Pick<ChatProjectController, 'store' | 'selectChatProjectTarget' | 'refreshChatProjects'>
  documentReader: Pick<
    DocumentReaderController,
    | 'store'
    | 'switchDocumentReaderToChat'
    | 'updateStoredDocumentReader'
    | 'deleteStoredDocumentReader'
  >
  drafts: Drafts
}

/** Which thread is on screen, and what its composer holds. */
export function createThreadActivation(
  store: StoreApi<ChatThreadState>,
  { project, documentReader, drafts }: ActivationPorts,
) {
  const { getState, setState } = store
  const projectTarget = () => project.store.getState().activeChatProjectTarget

  function updateThread(
    key: ChatThreadKey,
    update: (thread: ChatThread) => ChatThread,
    defaults?: Partial<ChatThread>,
  ) {
    const before = getState().chatThreads.get(key)
    setState(({ chatThreads }) => ({
      chatThreads: updateChatThread(chatThreads, key, update, defaults),
    }))
    const now = getState().chatThreads.get(key)
    if (now) keepDraft(drafts, before, now)
  }

  /** The reader goes first: it looks up what was open beside the thread. */
  function switchTo(key: ChatThreadKey) {
    const { activeChatKey, fallbackComposerChatKey } = getState()
    // What is open beside the empty page of the start has no thread yet, and people come back to it, too.
    if (activeChatKey === null && key !== fallbackComposerChatKey)
      keepShownReader(fallbackComposerChatKey)
    documentReader.switchDocumentReaderToChat(key)
    setState({ activeChatKey: key })
  }

  const keepShownReader = (key: ChatThreadKey) =>
    documentReader.updateStoredDocumentReader(key, documentReader.store.getState().documentReader)

  /** The first thread after a start. Whatever somebody has opened beside the empty page belongs to it. */
  function beginOnScreen(key: ChatThreadKey) {
    keepShownReader(key)
    setState({ activeChatKey: key })
  }

  /** The thread that the composer writes to; it comes on screen with the first thing that is sent. */
  function activeKey(): ChatThreadKey {
    const { activeChatKey, fallbackComposerChatKey } = getState()
    if (activeChatKey === null) beginOnScreen(fallbackComposerChatKey)
    return activeChatKey ?? fallbackComposerChatKey
  }

  /** The thread's group becomes the one that new chats go to. */
  function activate(thread: ChatThread) {
    switchTo(thread.key)
    if (thread.projectTarget) project.selectChatProjectTarget(thread.projectTarget)
  }

  /** Goes back to a chat, if it is still there, and the group that was chosen then. Null for the empty page of the start. */
  function showAgain(before: ChatThreadKey | null, target: ProjectTarget | null) {
    const key = before !== null && getState().chatThreads.has(before) ? before : null
    documentReader.switchDocumentReaderToChat(key ?? getState().fallbackComposerChatKey)
    setState({ activeChatKey: key })
    project.selectChatProjectTarget(target)
  }

  function addThread(target = projectTarget(), fields?: Partial<ChatThread>): ChatThread {
    const thread = createChatThread({ key: newLocalChatKey(), projectTarget: target, ...fields })
    documentReader.updateStoredDocumentReader(thread.key, closedDocumentReaderState)
    setState(({ chatThreads }) => ({ chatThreads: new Map(chatThreads).set(thread.key, thread) }))
    return thread
  }

  /** Puts the new thread on screen. */
  function beginThread(target?: ProjectTarget | null, fields?: Partial<ChatThread>): ChatThread {
    const thread = addThread(target, fields)
    setState({ fallbackComposerChatKey: thread.key })
    activate(thread)
    return thread
  }

  /** Moves a chat that nobody has sent yet to the chosen group. Null when the one on screen is none. */
  function retargetPendingThread(): ChatThreadKey | null {
    const { activeChatKey: key, chatThreads } = getState()
    const thread = key && chatThreads.get(key)
    if (!thread || !isPending(thread)) return null
    updateThread(thread.key, (pending) => ({ ...pending, projectTarget: projectTarget() }))
    return thread.key
  }

  function updateComposer(key: ChatThreadKey, update: (thread: ChatThread) => ChatThread) {
    if (getState().activeChatKey === null) beginOnScreen(key)
    updateThread(key, update, { projectTarget: projectTarget() })
  }

  const setComposerDraft: ChatThreadController['setComposerDraft'] = (key, draft) =>
    updateComposer(key, (thread) => ({
      ...thread,
      draft: typeof draft === 'function' ? draft(thread.draft) : draft,
    }))

  const setComposerAttachments: ChatThreadController['setComposerAttachments'] = (key, change) =>
    updateComposer(key, (thread) => {
      const attachments = typeof change === 'function' ? change(thread.attachments) : change
      const keepsTitle = attachments.some(({ id }) => id === thread.pendingTitleAttachmentId)
      const title = keepsTitle ? {} : { pendingTitle: null, pendingTitleAttachmentId: null }
      return { ...thread, attachments, ...title }
    })

  const setApproveMode: ChatThreadController['setApproveMode'] = (key, approveMode) =>
    updateThread(
      key,
      (thread) => (thread.approveMode === approveMode ? thread : { ...thread, approveMode }),
      { projectTarget: projectTarget() },
    )

  const setCompanyWideSearch: ChatThreadController['setCompanyWideSearch'] = (key, isOn) =>
    updateThread(
      key,
      (thread) => (thread.conversationId ? thread : { ...thread, companyWideSearch: isOn }),
      { projectTarget: projectTarget() },
    )

  const keyOf = (conversationId: string): ChatThreadKey =>
    getState().conversationIdToKey.get(conversationId) ?? conversationChatKey(conversationId)

  /** Shows a conversation at once, even before it was read: what people write from now on is for it. */
  function activateConversation(conversationId: string): ChatThread {
    const key = keyOf(conversationId)
    const thread = seen(getState().chatThreads.get(key) ?? listedThread(key, conversationId))
    setState(({ chatThreads }) => ({ chatThreads: new Map(chatThreads).set(key, thread) }))
    activate(thread)
    return thread
  }

  /** What the list of conversations tells of one. */
  function listedThread(key: ChatThreadKey, conversationId: string): ChatThread {
    const row = getState().chatConversations.find(({ id }) => id === conversationId)
    return createChatThread({
      key,
      conversationId,
      projectTarget: targetOf(row?.project_id ?? null),
      ...begunIn(conversationChatKey(conversationId), drafts.store.getState().texts),
      ...(row?.calendar_context && { calendarSelection: 'explicit_resume' }),
    })
  }

  /** The thread of a conversation that the deployment has just named. */
  function bindConversation(key: ChatThreadKey, conversationId: string) {
    setState(({ conversationIdToKey }) => ({
      conversationIdToKey: new Map(conversationIdToKey).set(conversationId, key),
    }))
    if (getState().chatThreads.get(key)?.conversationId === conversationId) return
    updateThread(key, (thread) => ({
      ...thread,
      ...(thread.isGone && FOUND_AGAIN),
      conversationId,
    }))
    // Another window may have known the conversation earlier, and somebody has written there.
    updateThread(key, (thread) => draftedIn(thread, drafts.store.getState().texts))
  }

  return {
    updateThread,
    activeKey,
    activate,
    showAgain,
    addThread,
    beginThread,
    retargetPendingThread,
    setComposerDraft,
    setComposerAttachments,
    setApproveMode,
    setCompanyWideSearch,
    keyOf,
    activateConversation,
    bindConversation,
  }
}

export type ThreadActivation = ReturnType<typeof createThreadActivation>

const FOUND_AGAIN = { isGone: false, status: 'idle', error: null } satisfies Partial<ChatThread>

/** What went wrong on the way is over; why a thread could not go on is not. */
const seen = (thread: ChatThread): ChatThread => ({
  ...thread,
  status: thread.status === 'done-unread' ? 'idle' : thread.status,
  error: thread.status === 'error' ? thread.error : null,
})

/** What a conversation says of its thread besides the messages. */
export const describedBy = (
  thread: ChatThread,
  conversation: ChatConversation,
): Partial<ChatThread> => ({
  conversationId: conversation.id,
  isRead: true,
  projectTarget: targetOf(conversation.project_id ?? null),
  approveMode: conversation.approve_mode ?? thread.approveMode,
  companyWideSearch: conversation.company_wide_search ?? thread.companyWideSearch,
  ...(conversation.calendar_context && {
    calendarSelection: thread.calendarSelection ?? 'explicit_resume',
    calendarAcceptedAt: conversation.last_accepted_user_message_at ?? undefined,
  }),
})

/** Begun but not sent: it has something to say and no conversation yet. */
const isPending = (thread: ChatThread): boolean =>
  thread.conversationId === null &&
  thread.messages.length === 0 &&
  thread.queuedMessages.length === 0 &&
  thread.status !== 'streaming' &&
  threadHasUnsentContent(thread)
