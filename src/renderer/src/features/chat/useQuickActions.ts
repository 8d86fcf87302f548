import { useEffect } from 'react'
import { useStore } from 'zustand'
import type { StoredMessage } from '@renderer/features/transcript'
import { useConnection } from '@renderer/services/session/connection'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import type { ChatThreadState } from './threads/chatSessionTypes'
import { latestOrdinaryAnswer, quickActionsOf } from './threads/quickActions'
import { activeThread } from './threads/selectors'
import { useChats } from './useChats'

function restingAnswer(state: ChatThreadState): StoredMessage | null {
  const { calendarSelection, messages, status } = activeThread(state)
  // What people tell the calendar goes another way.
  return status === 'streaming' || calendarSelection ? null : latestOrdinaryAnswer(messages)
}

/** What a person may want to say next in the chat on screen; empty while there is nothing to suggest. */
export function useQuickActions(): readonly string[] {
  const chat = useChats()
  const connection = useConnection()
  const isWanted = useCurrentUser()?.chat_suggestions_enabled ?? true
  const answer = useStore(chat.store, restingAnswer)
  const { id, quickActionsStatus } = answer ?? {}
  useEffect(
    () => (isWanted && id ? chat.awaitQuickActions() : undefined),
    [chat, connection, isWanted, id, quickActionsStatus],
  )
  return isWanted && answer ? quickActionsOf(answer) : []
}
