import { useState } from 'react'
import { useStore } from 'zustand'
import type {
  ChatThreadController,
  ChatThreadState,
} from '@renderer/hooks/chatSession/chatSessionTypes'
import { activeConversationId } from '@renderer/hooks/chatSession/selectors'

/** A chat that nobody has sent yet is listed under the key of its thread. */
const activeRowId = (state: ChatThreadState) => activeConversationId(state) ?? state.activeChatKey

/** Which row is marked as the one on screen: the chosen one at once, however long its chat takes to load. */
export function useOpenConversation(chat: ChatThreadController) {
  const activeId = useStore(chat.store, activeRowId)
  const [openingId, setOpeningId] = useState<string | null>(null)

  async function openConversation(id: string) {
    setOpeningId(id)
    await chat.openChatConversation(id)
    setOpeningId((latest) => (latest === id ? null : latest))
  }
  return { shownId: openingId ?? activeId, openConversation }
}
