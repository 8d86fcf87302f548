/*
 * Binds rating, forking and link opening to one conversation, and returns these actions along with
 * the state they change: ratings by message id, and the text of a failed fork. The actions are
 * memoized apart from that state, so a new rating or error leaves their identity alone. Without a
 * connection or a conversation, rating does nothing and forking resolves to false.
 */
import { useMemo, useState } from 'react'
import { uniqueId } from '@shared/ids/uniqueId'
import { useDocumentReader } from '@renderer/features/documents'
import type { MarkdownMessageProps } from '@renderer/features/markdown'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import { useConnection } from '@renderer/services/session/connection'
import { useChats } from '../useChats'

/**
 * In the ratings map, null is an entry of its own, which differs from having no entry for a
 * message.
 */
export type Rating = 'up' | 'down' | null

/** What people do with the messages of a conversation; it stays the same while the conversation does. */
export interface MessageActions {
  rate(messageId: string, rating: Rating): void
  /** Goes on in another conversation: from an answer, or from a question in other words. */
  fork(messageId: string, editedMessage?: string): Promise<boolean>
  /** How texts open what they name. */
  markdown: Pick<
    MarkdownMessageProps,
    'citationConversationId' | 'onCitationClick' | 'onWikiLinkClick'
  >
}

export function useMessageActions(conversationId: string | null) {
  const chat = useChats()
  const connection = useConnection()
  const { openSource, openWikiTarget } = useDocumentReader()
  const [ratings, setRatings] = useState<ReadonlyMap<string, Rating>>(new Map())
  const [forkError, setForkError] = useState('')

  const actions = useMemo((): MessageActions => {
    const client = connection && createChatClient(connection.transport)
    const citationConversationId = conversationId ?? undefined
    // A plain variable, not state: it changes at once, so a second click before the next render is
    // refused too. It lives as long as this set of actions.
    let isForking = false
    return {
      rate(messageId, rating) {
        if (!client || !conversationId) return
        // Shown before the server has answered; a failure below takes the entry out again. Both
        // updates start from the latest map, so ratings given to other messages meanwhile are
        // kept.
        setRatings((now) => new Map(now).set(messageId, rating))
        client.setMessageFeedback(conversationId, messageId, rating).catch((failure: unknown) => {
          console.warn('[loomwell:feedback] failed to set feedback:', failure)
          setRatings((now) => new Map([...now].filter(([id]) => id !== messageId)))
        })
      },
      async fork(checkpoint_message_id, edited_message) {
        if (!client || !conversationId || isForking) return false
        isForking = true
        setForkError('')
        // Each attempt that gets this far has a key of its own, also one that follows a failure.
        const checkpoint = { checkpoint_message_id, idempotency_key: uniqueId() }
        try {
          const { conversation_id } = await client.createConversationFork(
            conversationId,
            edited_message === undefined
              ? { ...checkpoint, fork_kind: 'checkpoint' }
              : { ...checkpoint, fork_kind: 'edit', edited_message },
          )
          // Not awaited: true means that the fork exists, not that its conversation is open yet.
          void chat.openChatConversation(conversation_id)
          return true
        } catch {
          setForkError('Could not fork this chat. Please try again.')
          return false
        } finally {
          isForking = false
        }
      },
      markdown: {
        citationConversationId,
        onCitationClick(_index, source, event) {
          if (source) void openSource(source, { event, citationConversationId })
        },
        onWikiLinkClick: (target, event) =>
          void openWikiTarget(target, { event, citationConversationId }),
      },
    }
  }, [chat, connection, conversationId, openSource, openWikiTarget])

  return { actions, ratings, forkError }
}
