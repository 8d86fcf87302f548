import { latest } from '@shared/async/latest'
import type { LoomwellBridge } from '@shared/bridge'
import type { NextFrame } from '@renderer/kit/lib/nextFrame'
import { createStore } from 'zustand/vanilla'
import { createCalendarActions } from './calendarThread'
import { type ChatThread, newLocalChatKey, normalizeRestoredChatThreads } from './chatThread'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'
import type { ChatSessionSnapshot, ChatThreadController, ChatThreadState } from './chatSessionTypes'
import { createThreadCompaction } from './compaction'
import { createConversationActions } from './conversationActions'
import { createConversationList } from './conversationList'
import { UNCONFIRMED } from '@renderer/services/chatStream'
import { createDrafts, type Drafts } from '@renderer/services/drafts/createDrafts'
import { forgetThreads } from './forgetThreads'
import type { ReasoningEffortController } from '../reasoningEffort'
import { followReasoningChoice } from './liveReasoning'
import { createLocalFolderSetup } from './localFolderSetup'
import { createNotificationFollowUps } from './notificationFollowUps'
import { withInterruptedQuestion } from './outgoingMessages'
import { createPdfDraftActions } from './pdfDrafts'
import { createQuickActions } from './quickActions'
import { createThreadActivation, type ActivationPorts } from './threadActivation'
import { followDrafts } from './threadDrafts'
import { createThreadTurns } from './threadTurns'
import { createTurnActions } from './turnActions'

interface ChatPorts extends WorkspacePorts, Omit<ActivationPorts, 'drafts'> {
  /** Without them each window has its own. */
  drafts?: Drafts
  reasoning: Pick<ReasoningEffortController, 'effortFor' | 'onChosen'>
  /** Absent on the web. */
  bridge?: Pick<LoomwellBridge, 'localBridge'>
  nextFrame?: NextFrame
}

const emptySession = (): ChatSessionSnapshot => ({
  activeChatKey: null,
  fallbackComposerChatKey: newLocalChatKey(),
  chatThreads: new Map(),
  conversationIdToKey: new Map(),
  chatConversations: [],
  chatConversationNextCursors: new Map(),
  isChatHistoryKnown: false,
})

export function createChatThreadController(given: ChatPorts): ChatThreadController {
  const ports = { ...given, drafts: given.drafts ?? createDrafts() }
  const store = createStore<ChatThreadState>(() => ({
    ...emptySession(),
    loadingConversationPageTargets: new Set(),
    isLoadingChatHistory: false,
  }))
  const list = createConversationList(store, ports)
  followDrafts(store, ports.drafts, (key) => turns.settleDraft(key))
  const threads = createThreadActivation(store, ports)
  const turns = createThreadTurns(store, { ...ports, list, threads })
  const shared = { ...ports, calendarOpening: latest(), list, threads, turns }
  const turnActions = createTurnActions(store, shared)
  const { submitChat, resumeSteering, ...shownTurnActions } = turnActions
  followReasoningChoice(store, shared)
  forgetThreads(store, turns.drop)

  // One failure shows at a time, the latest. Whoever may send something twice is warned all the same.
  ports.status.store.subscribe(({ error }, before) => {
    const { activeChatKey: key } = store.getState()
    if (error && error !== before.error && key !== null)
      threads.updateThread(key, (thread) =>
        thread.error && thread.error !== UNCONFIRMED ? { ...thread, error: null } : thread,
      )
  })

  const startNewChat: ChatThreadController['startNewChat'] = (options = {}) => {
    const { isUnseen, retargetPendingThread, target } = options
    if (isUnseen) return threads.addThread(target).key
    shared.calendarOpening.abort()
    const pending = retargetPendingThread ? threads.retargetPendingThread() : null
    const key = pending ?? threads.beginThread(target).key
    ports.status.clearError()
    ports.navigate('/')
    return key
  }

  return {
    store,
    startNewChat,
    setComposerDraft: threads.setComposerDraft,
    setComposerAttachments: threads.setComposerAttachments,
    setApproveMode: threads.setApproveMode,
    setCompanyWideSearch: threads.setCompanyWideSearch,
    refreshChatConversations: list.refreshChatConversations,
    loadMoreChatConversations: list.loadMoreChatConversations,
    ...createConversationActions(store, shared),
    submitChat,
    ...shownTurnActions,
    ...createThreadCompaction(store, shared),
    ...createQuickActions(store, shared),
    ...createCalendarActions(store, shared),
    ...createLocalFolderSetup(store, shared),
    ...createNotificationFollowUps(store, { ...shared, submitChat }),
    ...createPdfDraftActions({ ...shared, submitChat }),

    snapshotChatSession() {
      const {
        loadingConversationPageTargets: _loadingPages,
        isLoadingChatHistory: _loading,
        ...session
      } = store.getState()
      return session
    },
    restoreChatSession(snapshot) {
      const session = snapshot ?? emptySession()
      const chatThreads = normalizeRestoredChatThreads(session.chatThreads)
      // First of all: whoever listens asks the deployment on screen about the chats that are there.
      store.setState({ ...session, chatThreads })
      list.dropRequests()
      for (const { key, conversationId, messages } of chatThreads.values())
        if (conversationId === null && messages.at(-1)?.kind === 'sent')
          threads.updateThread(key, (thread) => withInterruptedQuestion(thread, false))
      resumeSteering()
      // The others wait until somebody opens them.
      const shown = session.activeChatKey && chatThreads.get(session.activeChatKey)
      if (shown && shown.conversationId && !isUpToDate(shown))
        void turns
          .of(shown.key)
          ?.refresh()
          .catch(() => undefined)
    },
    rejectReplies() {
      for (const { key, queuedMessages } of store.getState().chatThreads.values())
        for (const { delivery, id } of queuedMessages)
          if (delivery) shownTurnActions.removeQueuedMessage(key, id)
    },
  }
}

/** Whether the window has left the chat with everything that it held on the deployment. */
const isUpToDate = ({ isInterrupted, isRead, messages }: ChatThread): boolean =>
  isRead && !isInterrupted && messages.every(({ kind }) => kind === 'stored')
