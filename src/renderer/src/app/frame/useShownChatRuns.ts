import { useStore } from 'zustand'
import { type ChatRuns, useChatRunsController } from '@renderer/features/agentRuns/feature'
import { activeConversationId, useChats } from '@renderer/features/chat'
import { useConnection } from '@renderer/services/session/connection'
import { pageAt } from '../pages'

/** The sub-agents of the chat at this address. Other pages have none. */
export function useShownChatRuns(path: string): ChatRuns {
  const conversationId = useStore(useChats().store, activeConversationId)
  const isChat = pageAt(path).panel === undefined
  return useChatRunsController(useConnection(), isChat ? conversationId : null)
}
