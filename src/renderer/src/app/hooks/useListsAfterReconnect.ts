import { useEffect, useRef } from 'react'
import { useChatProjects, useChats } from '@renderer/features/chat'
import { useAuth } from '@renderer/features/signIn'

/** Reads chats and their projects again after a lost connection: what happened meanwhile was not heard. */
export function useListsAfterReconnect(hasLists: boolean) {
  const { refreshChatConversations } = useChats()
  const { refreshChatProjects } = useChatProjects()
  const { appConnectionStatus } = useAuth()
  const state = hasLists ? appConnectionStatus?.state : undefined
  const wasLost = useRef(false)

  useEffect(() => {
    if (state === 'reconnecting') wasLost.current = true
    if (state !== 'connected' || !wasLost.current) return
    wasLost.current = false
    void refreshChatProjects()
    void refreshChatConversations()
  }, [state, refreshChatConversations, refreshChatProjects])
}
