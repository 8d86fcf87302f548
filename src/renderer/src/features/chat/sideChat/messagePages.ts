import {
  type ChatMessage,
  conversationMessagesForUi,
  finishLiveTurn,
  isPersistedServerMessageId,
} from '@renderer/features/transcript'
import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'

/** A side chat opens on its newest messages and gets older ones on demand. */
export const PAGE_SIZE = 5

type Messages = readonly ChatMessage[]

export interface ScopedMessagePage {
  messages: Messages
  /** Where the next older page ends; null when there is none. */
  nextCursor: string | null
}

export const EMPTY_PAGE: ScopedMessagePage = { messages: [], nextCursor: null }

/** The page as the deployment cut it. Older deployments answer with the whole conversation instead. */
function deploymentPage(
  { messages_next_cursor: nextCursor }: ChatConversation,
  messages: Messages,
): ScopedMessagePage | null {
  const isCut = nextCursor !== undefined && (nextCursor !== null || messages.length <= PAGE_SIZE)
  return isCut ? { messages, nextCursor } : null
}

function cutPage(messages: Messages, end: number): ScopedMessagePage {
  const start = Math.max(0, end - PAGE_SIZE)
  const page = messages.slice(start, end)
  return { messages: page, nextCursor: (start > 0 && page[0]?.id) || null }
}

/** The newest messages of a conversation. */
export const scopedConversationPage = (
  conversation: ChatConversation,
  messages: Messages = conversationMessagesForUi(conversation),
): ScopedMessagePage => deploymentPage(conversation, messages) ?? cutPage(messages, messages.length)

/** The messages before a cursor; null when the conversation no longer holds the message that it names. */
export function olderConversationPage(
  conversation: ChatConversation,
  before: string,
): ScopedMessagePage | null {
  const messages = conversationMessagesForUi(conversation)
  const page = deploymentPage(conversation, messages)
  const end = messages.findIndex(({ id }) => id === before)
  return page ?? (end < 0 ? null : cutPage(messages, end))
}

/** Puts messages in front of those that are shown, each once. */
export function mergeOlderMessages(shown: Messages, older: Messages): Messages {
  const ids = new Set(shown.map(({ id }) => id))
  return [...older.filter(({ id }) => !ids.has(id)), ...shown]
}

/** The newest page with the older ones that were loaded before it, as long as the two meet. */
export function reconcileLatestPage(
  shown: ScopedMessagePage,
  latest: ScopedMessagePage,
): ScopedMessagePage {
  const ids = new Set(latest.messages.map(({ id }) => id))
  const meeting = shown.messages.findIndex(({ id }) => ids.has(id))
  if (meeting <= 0) return latest
  return {
    messages: [...shown.messages.slice(0, meeting), ...latest.messages],
    nextCursor: shown.nextCursor,
  }
}

/** Puts what the deployment stored of a turn in the place of its bubbles; older pages stay. */
export function finishScopedTurn(
  shown: Messages,
  pendingId: string,
  conversation: ChatConversation,
): Messages {
  const finished = finishLiveTurn(shown, pendingId, conversation)
  const { messages } = scopedConversationPage(conversation, finished)
  const history = shown.slice(0, startOfTurn(shown, pendingId))
  return mergeOlderMessages(messages, withoutStoredBubbles(history, messages))
}

function startOfTurn(shown: Messages, pendingId: string): number {
  const pending = shown.findIndex(({ id }) => id === pendingId)
  if (pending < 0) return shown.length
  return shown[pending - 1]?.role === 'user' ? pending - 1 : pending
}

/** Of earlier turns that went wrong, only the questions that never arrived keep their bubbles. */
function withoutStoredBubbles(history: Messages, stored: Messages): Messages {
  const questions = new Set(stored.filter(({ role }) => role === 'user').map(({ text }) => text))
  let hasArrived = true
  return history.filter(({ id, role, text }) => {
    const isStored = isPersistedServerMessageId(id)
    if (isStored || role === 'user') hasArrived = isStored || questions.has(text)
    return isStored || !hasArrived
  })
}
