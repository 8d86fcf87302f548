import { useEffect, useState } from 'react'
import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import { createChatClient, type ChatClient } from '@renderer/services/loomwell/chats/chatClient'
import { readUntilAnswered } from '@renderer/services/loomwell/readUntilAnswered'
import { useConnection } from '@renderer/services/session/connection'

/** Where a forked conversation parts from its parent. */
export interface ForkOrigin {
  /** The last answer that was copied from the parent; the marker stands after it. */
  anchorMessageId: string
  /** Null when the parent is gone; then the title is the fork's own. */
  parentConversationId: string | null
  parentTitle: string
}

function lastCopiedAnswer({ messages, turn_presentations }: ChatConversation) {
  const copied = new Set(
    turn_presentations
      ?.filter(({ presentation_kind }) => presentation_kind === 'copied')
      .map(({ assistant_message_id }) => assistant_message_id),
  )
  return messages.findLast(({ id }) => copied.has(id))
}

export async function readForkOrigin(
  { getChatConversation }: Pick<ChatClient, 'getChatConversation'>,
  conversationId: string,
  signal: AbortSignal,
): Promise<ForkOrigin | null> {
  const read = (id: string) => readUntilAnswered(() => getChatConversation(id, signal), signal)
  const fork = await read(conversationId)
  const anchor = fork.fork_kind === 'checkpoint' ? lastCopiedAnswer(fork) : undefined
  if (!anchor || !fork.parent_conversation_id) return null
  // Only a refusal ends the read: the parent was deleted, or belongs to somebody else now.
  const parent = await read(fork.parent_conversation_id).catch(() => null)
  signal.throwIfAborted()
  return {
    anchorMessageId: anchor.id,
    parentConversationId: parent && parent.id,
    parentTitle: (parent ?? fork).title,
  }
}

/** Read once for each conversation that holds copied answers. */
export function useForkOrigin(
  conversationId: string | null,
  hasCopiedAnswer: boolean,
): ForkOrigin | null {
  const connection = useConnection()
  const [resolved, setResolved] = useState<{ conversationId: string; origin: ForkOrigin | null }>()

  useEffect(() => {
    if (!connection || !conversationId || !hasCopiedAnswer) return
    const { session, transport } = connection
    const unmount = new AbortController()
    const signal = AbortSignal.any([unmount.signal, session.signal])
    readForkOrigin(createChatClient(transport), conversationId, signal).then(
      (origin) => setResolved({ conversationId, origin }),
      () => {
        // Refused or left: there is no marker then.
      },
    )
    return () => unmount.abort()
  }, [connection, conversationId, hasCopiedAnswer])

  return hasCopiedAnswer && resolved?.conversationId === conversationId ? resolved.origin : null
}
