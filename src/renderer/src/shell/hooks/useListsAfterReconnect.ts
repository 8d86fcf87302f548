import { useEffect, useRef } from 'react'
import type { ChatThreadController } from '@renderer/hooks/chatSession/chatSessionTypes'
import type { ChatConnectionStatus } from '@renderer/services/chatStream'

/** Reads the conversations again after a lost connection: what happened meanwhile was not heard. */
export function useListsAfterReconnect(
  connectionStatus: ChatConnectionStatus | null,
  { refreshChatConversations }: ChatThreadController,
) {
  const state = connectionStatus?.state
  const wasLost = useRef(false)
  useEffect(() => {
    if (state === 'reconnecting') wasLost.current = true
    if (state !== 'connected' || !wasLost.current) return
    wasLost.current = false
    void refreshChatConversations()
  }, [state, refreshChatConversations])
}
