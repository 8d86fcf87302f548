import type { ChatThreadState } from './chatSessionTypes'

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
