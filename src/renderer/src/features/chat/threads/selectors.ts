import type { ChatThreadState } from './chatSessionTypes'
import { createChatThread, type ChatThread, type ChatThreadKey } from './chatThread'

/** The conversation on screen; null while that is a chat that the deployment does not know yet. */
export const activeConversationId = ({
  activeChatKey,
  chatThreads,
}: ChatThreadState): string | null =>
  (activeChatKey && chatThreads.get(activeChatKey)?.conversationId) || null

/** The chat on screen as lists name it: one that nobody has sent yet by the key of its thread. */
export const activeChatId = (state: ChatThreadState): string | null =>
  activeConversationId(state) ?? state.activeChatKey

/** What the chat on screen is called; empty while it has no title. */
export function activeChatTitle(state: ChatThreadState): string {
  const id = activeConversationId(state)
  return state.chatConversations.find((each) => each.id === id)?.title.trim() ?? ''
}

/** The thread on screen; while there is none, an empty one that the composer writes to. */
export function activeThread(state: ChatThreadState): ChatThread {
  const key = state.activeChatKey ?? state.fallbackComposerChatKey
  return state.chatThreads.get(key) ?? emptyThread(key)
}

/** One record for as long as it is asked for, so that nobody redraws for it. */
let lastEmpty = createChatThread({ key: '' })
const emptyThread = (key: ChatThreadKey): ChatThread =>
  lastEmpty.key === key ? lastEmpty : (lastEmpty = createChatThread({ key }))

/** The conversation on screen if it searches the whole organization: then it shows whatever it cites. */
export function citingConversationId(state: ChatThreadState): string | undefined {
  const { conversationId, companyWideSearch } = activeThread(state)
  return companyWideSearch && conversationId ? conversationId : undefined
}
