import { useCallback, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useDrafts } from '@renderer/services/drafts/useDraft'
import { chatOf } from '../../threads/keptFiles'
import { conversationChatKey, type ChatThreads, type SidebarStatus } from '../../threads/chatThread'
import {
  conversationDraftFlags,
  conversationSidebarStatuses,
  visibleChatConversations,
} from '../../threads/conversationRows'
import type { ChatThreadController } from '../../threads/chatSessionTypes'
import type { ConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'
import { useUnseenTurns } from './useUnseenTurns'

export interface ConversationMarks {
  status?: SidebarStatus
  hasDraft: boolean
}

/**
 * The conversations of the window and how each of them is. Threads change with every word that arrives or
 * is typed; what comes from here changes only with what the list shows.
 */
export function useConversations({ store }: ChatThreadController) {
  const [unsavedRows] = useState(createUnsavedRows)
  const unsaved = useStore(store, ({ chatThreads }) => unsavedRows(chatThreads))
  const listed = useStore(store, ({ chatConversations }) => chatConversations)
  const keys = useStore(store, ({ conversationIdToKey }) => conversationIdToKey)
  const statuses = useStore(
    store,
    useShallow(({ chatThreads }) => conversationSidebarStatuses(chatThreads)),
  )
  const drafts = useStore(
    store,
    useShallow(({ chatThreads }) => conversationDraftFlags(chatThreads)),
  )
  // What was begun before a restart has no thread until somebody opens its chat.
  const begun = useStore(
    useDrafts().store,
    useShallow(
      ({ texts }) => new Set([...texts].flatMap(([key, text]) => (text.trim() ? chatOf(key) : []))),
    ),
  )

  const unseenTurns = useUnseenTurns({ store })

  const marksOf = useCallback(
    (id: string): ConversationMarks => {
      const names = [keys.get(id) ?? id, id, conversationChatKey(id)]
      const followed = names.map((key) => statuses.get(key)).find((status) => status !== undefined)
      const unseen = unseenTurns.get(id)
      return {
        status: unseen === 'waiting' ? unseen : (followed ?? unseen ?? undefined),
        hasDraft: names.some((key) => drafts.has(key) || begun.has(key)),
      }
    },
    [keys, statuses, drafts, begun, unseenTurns],
  )
  return {
    conversations: useMemo(() => [...unsaved, ...listed], [unsaved, listed]),
    marksOf,
  }
}

/** Lists the chats that nobody has sent yet. Each is as old as its last change, not as the last look at it. */
function createUnsavedRows() {
  let last: readonly ConversationSummary[] = []
  return (threads: ChatThreads) => {
    const rows = visibleChatConversations(threads, [], Date.now())
    if (!haveSameText(rows, last)) last = rows
    return last
  }
}

const haveSameText = (
  rows: readonly ConversationSummary[],
  others: readonly ConversationSummary[],
): boolean =>
  rows.length === others.length &&
  rows.every(({ id, title, project_id }, index) => {
    const other = others[index]
    return id === other?.id && title === other.title && project_id === other.project_id
  })
