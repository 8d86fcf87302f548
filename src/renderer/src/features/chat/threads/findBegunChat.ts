import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import type { ChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { SentText } from '@renderer/services/drafts/sentMessages'
import { projectIdOf, type ProjectTarget } from './chatThread'

/** The clocks of two machines may differ. */
const AROUND_MS = 600_000
/** Only those around the time of the question are read. */
const NEWEST = 50

/**
 * The new chat that began with a question whose receipt was lost; null when the question never arrived.
 * `isKnown` names the chats that this window has already.
 */
export async function findBegunChat(
  client: Pick<ChatClient, 'listChatConversationPage' | 'getChatConversation'>,
  { text, sentAtMs }: Pick<SentText, 'text' | 'sentAtMs'>,
  projectTarget: ProjectTarget | null,
  isKnown: (conversationId: string) => boolean,
  signal: AbortSignal,
): Promise<ChatConversation | null> {
  const projectId = projectIdOf(projectTarget)
  const { conversations } = await client.listChatConversationPage({ limit: NEWEST, projectId })
  const isNear = (time: string) => Math.abs(Date.parse(time) - sentAtMs) < AROUND_MS
  for (const { id, created_at } of conversations) {
    if (isKnown(id) || !isNear(created_at)) continue
    const conversation = await client.getChatConversation(id, signal)
    const first = conversation.messages.find(({ role }) => role === 'user')
    if (first?.content.trim() === text.trim()) return conversation
  }
  return null
}
