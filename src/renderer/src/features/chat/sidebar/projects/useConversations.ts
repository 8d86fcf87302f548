import { useCallback, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { chatOf } from '@renderer/services/drafts/sentMessages'
import { useDrafts } from '@renderer/services/drafts/useDraft'
import {
  type ChatThread,
  type ChatThreadKey,
  type ChatThreads,
  conversationChatKey,
  type SidebarStatus,
} from '../../threads/chatThread'
import {
  conversationDraftFlags,
  conversationSidebarStatuses,
  visibleChatConversations,
} from '../../threads/conversationRows'
import { activeThread } from '../../threads/selectors'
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
export function useConversations({ store }: ChatThreadController, isPointedAt: boolean) {
  const [unsavedRows] = useState(createUnsavedRows)
  const unsaved = useStore(store, (state) =>
    unsavedRows(state.chatThreads, { isPointedAt, onScreen: activeThread(state).key }),
  )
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

interface ListUse {
  /** The pointer is over the list: a row that came now would push away what somebody is about to press. */
  isPointedAt: boolean
  onScreen: ChatThreadKey
}

/** Lists the chats that nobody has sent yet. Each is as old as its last change, not as the last look at it. */
function createUnsavedRows() {
  let last: readonly ConversationSummary[] = []
  return (threads: ChatThreads, { isPointedAt, onScreen }: ListUse) => {
    /** A single sign may be a slip, or the beginning of a command. */
    const isBegun = ({ key, draft, attachments }: ChatThread) =>
      key !== onScreen || draft.trim().length > 1 || attachments.length > 0
    const rows = visibleChatConversations(threads, [], Date.now()).filter(({ id }) => {
      const thread = threads.get(id)
      if (!thread || thread.messages.length > 0 || last.some((row) => row.id === id)) return true
      return !isPointedAt && isBegun(thread)
    })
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
