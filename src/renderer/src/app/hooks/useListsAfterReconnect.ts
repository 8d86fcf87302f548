import { useEffect, useRef } from 'react'
import type { ChatProjectController, ChatThreadController } from '@renderer/features/chat'
import type { ChatConnectionStatus } from '@renderer/services/chatStream'

/**
 * Reads chats and their projects again after a lost connection: what happened meanwhile was not heard,
 * and what was opened meanwhile could not be read.
 */
export function useListsAfterReconnect(
  connectionStatus: ChatConnectionStatus | null,
  { refreshChatConversations, retryOpening }: ChatThreadController,
  { refreshChatProjects }: ChatProjectController,
) {
  const state = connectionStatus?.state
  const wasLost = useRef(false)
  useEffect(() => {
    if (state === 'reconnecting') wasLost.current = true
    if (state !== 'connected' || !wasLost.current) return
    wasLost.current = false
    void refreshChatProjects()
    void refreshChatConversations()
    void retryOpening()
  }, [state, refreshChatConversations, refreshChatProjects, retryOpening])
}
