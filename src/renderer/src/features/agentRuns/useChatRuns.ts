import { useEffect, useState } from 'react'
import { providedValue } from '@renderer/kit/lib/providedValue'
import type { Connection } from '@renderer/services/session/connection'
import { type ChatRuns, createChatRuns } from './createChatRuns'

/** The sub-agents of the chat on screen: their list for the pills of its answers, and what opens one. */
export const [ChatRunsProvider, useChatRuns] = providedValue<ChatRuns>('the sub-agents of a chat')

/** Made once for a window. It follows the chat on screen; null while there is none. */
export function useChatRunsController(
  connection: Connection | null,
  conversationId: string | null,
): ChatRuns {
  const [chatRuns] = useState(() => createChatRuns())
  useEffect(() => {
    chatRuns.enter(connection && conversationId ? { connection, conversationId } : null)
    return () => chatRuns.enter(null)
  }, [chatRuns, connection, conversationId])
  return chatRuns
}
