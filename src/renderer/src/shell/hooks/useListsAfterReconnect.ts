/*
 * Remembers a lost connection until the next "connected", then reads both lists once.
 */
import { useEffect, useRef } from 'react'
import type {
  ChatProjectController,
  ChatThreadController,
} from '@renderer/hooks/chatSession/chatSessionTypes'
import type { ChatConnectionStatus } from '@renderer/services/chatStream'

/** Reads chats and their projects again after a lost connection: what happened meanwhile was not heard. */
export function useListsAfterReconnect(
  connectionStatus: ChatConnectionStatus | null,
  { refreshChatConversations }: ChatThreadController,
  { refreshChatProjects }: ChatProjectController,
) {
  const state = connectionStatus?.state
  const wasLost = useRef(false)
  useEffect(() => {
    if (state === 'reconnecting') wasLost.current = true
    // The first connection after opening reads nothing here, since no "reconnecting" came before
    // it.
    if (state !== 'connected' || !wasLost.current) return
    // Reset before reading, or a later change of either callback would run the effect and read
    // again.
    wasLost.current = false
    void refreshChatProjects()
    void refreshChatConversations()
  }, [state, refreshChatConversations, refreshChatProjects])
}
