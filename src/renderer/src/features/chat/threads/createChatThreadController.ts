import { createStore } from 'zustand/vanilla'
import { newLocalChatKey, normalizeRestoredChatThreads } from './chatThread'
import type { WorkspacePorts } from '@renderer/services/workspacePorts'
import type { ChatSessionSnapshot, ChatThreadController, ChatThreadState } from './chatSessionTypes'
import { createConversationActions } from './conversationActions'
import { createConversationList } from './conversationList'
import { createThreadActivation, type ActivationPorts } from './threadActivation'

const emptySession = (): ChatSessionSnapshot => ({
  activeChatKey: null,
  fallbackComposerChatKey: newLocalChatKey(),
  chatThreads: new Map(),
  conversationIdToKey: new Map(),
  chatConversations: [],
  chatConversationNextCursors: new Map(),
  isChatHistoryKnown: false,
})

export function createChatThreadController(
  ports: WorkspacePorts & ActivationPorts,
): ChatThreadController {
  const store = createStore<ChatThreadState>(() => ({
    ...emptySession(),
    loadingConversationPageTargets: new Set(),
    isLoadingChatHistory: false,
  }))
  const list = createConversationList(store, ports)
  const threads = createThreadActivation(store, ports)

  const startNewChat: ChatThreadController['startNewChat'] = ({ retargetPendingThread } = {}) => {
    const pending = retargetPendingThread ? threads.retargetPendingThread() : null
    const key = pending ?? threads.beginThread().key
    ports.status.clearError()
    ports.navigate('/')
    return key
  }

  return {
    store,
    startNewChat,
    setComposerDraft: threads.setComposerDraft,
    setComposerAttachments: threads.setComposerAttachments,
    refreshChatConversations: list.refreshChatConversations,
    loadMoreChatConversations: list.loadMoreChatConversations,
    ...createConversationActions(store, { ...ports, list, threads }),

    snapshotChatSession() {
      const {
        loadingConversationPageTargets: _loadingPages,
        isLoadingChatHistory: _loading,
        ...session
      } = store.getState()
      return session
    },
    restoreChatSession(snapshot) {
      list.dropRequests()
      const session = snapshot ?? emptySession()
      const chatThreads = normalizeRestoredChatThreads(session.chatThreads)
      store.setState({ ...session, chatThreads })
    },
  }
}
