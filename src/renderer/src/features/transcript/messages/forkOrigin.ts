import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import type { ChatClient } from '@renderer/services/loomwell/chats/chatClient'
import { isFinalFailure } from '@renderer/services/reading/readUntilAnswered'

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

/** Null for a conversation that is no fork, or an edited one. */
export async function readForkOrigin(
  { getChatConversation }: Pick<ChatClient, 'getChatConversation'>,
  conversationId: string,
  signal: AbortSignal,
): Promise<ForkOrigin | null> {
  const fork = await getChatConversation(conversationId, signal)
  const anchor = fork.fork_kind === 'checkpoint' ? lastCopiedAnswer(fork) : undefined
  if (!anchor || !fork.parent_conversation_id) return null
  const parent = await getChatConversation(fork.parent_conversation_id, signal).catch(
    (failure: unknown) => {
      if (!isFinalFailure(failure)) throw failure
      return null // It was deleted, or belongs to somebody else now.
    },
  )
  return {
    anchorMessageId: anchor.id,
    parentConversationId: parent && parent.id,
    parentTitle: (parent ?? fork).title,
  }
}
