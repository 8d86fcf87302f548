import { useState } from 'react'
import { useStore } from 'zustand'
import type {
  ChatThreadController,
  ChatThreadState,
} from '@renderer/hooks/chatSession/chatSessionTypes'
import { activeConversationId } from '@renderer/hooks/chatSession/selectors'

/** A chat that nobody has sent yet is listed under the key of its thread. */
const activeRowId = (state: ChatThreadState) => activeConversationId(state) ?? state.activeChatKey

/** Which chat is marked as the one on screen: a chosen one at once, however long it takes to load. */
export function useOpenConversation(chat: ChatThreadController) {
  const activeId = useStore(chat.store, activeRowId)
  const [opening, setOpening] = useState<{ id: string; instead: string | null } | null>(null)

  async function openConversation(id: string) {
    const attempt = { id, instead: activeId }
    setOpening(attempt)
    await chat.openChatConversation(id)
    setOpening((newest) => (newest === attempt ? null : newest))
  }
  return {
    // Somebody may have gone on to another chat meanwhile.
    shownId: opening?.instead === activeId ? opening.id : activeId,
    openConversation,
  }
}
