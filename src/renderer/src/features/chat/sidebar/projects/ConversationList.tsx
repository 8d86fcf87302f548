/*
 * Shows the conversations of one group a page at a time. Rows that are already loaded are revealed
 * first, and the chat controller is asked for more only when they do not fill the next page. The
 * focus then goes on to the first row that was added, which needs its index noted before the list
 * grows.
 */
import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import './ConversationList.css'
import type { ConversationGroup } from './conversationGroups'
import { ConversationRow } from './ConversationRow'
import { useProjectList } from './projectListState'

/**
 * Counts rows revealed per step, not what one request to the controller brings.
 */
const CONVERSATION_PAGE_SIZE = 5

/** The newest chats of a group, and on demand the older ones. */
export function ConversationList({
  group: { key, name, conversations },
}: {
  group: ConversationGroup
}) {
  const { chat, isLoading, areChatsKnown } = useProjectList()
  const [shown, setShown] = useState(CONVERSATION_PAGE_SIZE)
  // A cursor for this group means that the deployment holds more chats than are loaded here.
  const hasOlder = useStore(chat.store, (state) =>
    Boolean(state.chatConversationNextCursors.get(key)),
  )
  const isLoadingPage = useStore(chat.store, (state) =>
    state.loadingConversationPageTargets.has(key),
  )

  const list = useRef<HTMLUListElement>(null)
  const moreButton = useRef<HTMLButtonElement>(null)
  // Infinity matches no row, so the first run of the effect finds none to focus.
  const firstNew = useRef(Infinity)

  /** Puts the focus on the first of the older chats that were asked for, unless it has moved elsewhere. */
  useEffect(() => {
    const row = list.current?.children[firstNew.current]
    recoverFocus(row?.querySelector('button'), moreButton.current)
  }, [shown])

  async function showMore() {
    const wanted = shown + CONVERSATION_PAGE_SIZE
    // Taken before loading, as an index into the rows now on screen. With shown at 5 and 12
    // conversations it is 5, the sixth row; with only 3 conversations it is 3, the fourth.
    firstNew.current = Math.min(shown, conversations.length)
    // With 12 loaded and 10 wanted nothing is fetched; with 7 loaded and a cursor, a page is
    // fetched first.
    if (conversations.length < wanted && hasOlder) await chat.loadMoreChatConversations(key)
    setShown(wanted)
  }

  // An empty group with a cursor still gets its button. Until the chats are known, nothing is
  // claimed about them.
  if (conversations.length === 0 && !hasOlder)
    return areChatsKnown && <p className="conversation-none">No chats.</p>
  return (
    <>
      <ul ref={list} className="conversation-list" aria-label={name}>
        {conversations.slice(0, shown).map((conversation) => (
          <ConversationRow key={conversation.id} conversation={conversation} />
        ))}
      </ul>
      {(conversations.length > shown || hasOlder) && (
        <Button
          ref={moreButton}
          variant="ghost"
          size="xs"
          className="conversation-more"
          loading={isLoadingPage}
          waiting={isLoading}
          onClick={showMore}
        >
          Load more
        </Button>
      )}
    </>
  )
}
