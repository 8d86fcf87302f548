import type { ApproveMode } from '@renderer/services/chatStream'
import type { ScopedChatSession } from '../sideChat/scopedChatTypes'
import type { ChatThreadController } from '../threads/chatSessionTypes'
import type { ChatThread } from '../threads/chatThread'
import { activeThread } from '../threads/selectors'

/** A chat as far as its approvals depend on it. */
type ApprovedChat = Pick<ChatThread, 'key' | 'conversationId' | 'messages' | 'status'>

/** Where the agents work whose questions are shown. */
export interface ApprovedChats {
  current(): ApprovedChat
  /** Answers what ends it. */
  onChange(listener: () => void): () => void
  /** Takes the mode that the deployment has confirmed. */
  setApproveMode(key: string, mode: ApproveMode): void
}

/** The main chat, whichever conversation is on screen. */
export const chatOnScreen = ({
  store,
  setApproveMode,
}: Pick<ChatThreadController, 'store' | 'setApproveMode'>): ApprovedChats => ({
  current: () => activeThread(store.getState()),
  onChange: store.subscribe,
  setApproveMode,
})

/** The chat about a document, where nobody chooses a mode, but an agent may ask all the same. */
export const chatBeside = (
  path: string,
  { store }: Pick<ScopedChatSession, 'store'>,
): ApprovedChats => ({
  current() {
    const { conversationId, isStreaming, messages } = store.getState()
    return { key: path, conversationId, messages, status: isStreaming ? 'streaming' : 'idle' }
  },
  onChange: store.subscribe,
  setApproveMode: () => {},
})
