import {
  type ChatMessage,
  conversationMessagesForUi,
  type LiveAnswer,
  renewTranscript,
  type StoredMessage,
  type Transcript,
} from '@renderer/features/transcript'
import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'

/** A side chat opens on its newest messages and gets older ones on demand. */
export const PAGE_SIZE = 5

export interface ScopedMessagePage<Messages = Transcript> {
  messages: Messages
  /** Where the next older page ends; null when there is none. */
  nextCursor: string | null
}

type StoredPage = ScopedMessagePage<readonly StoredMessage[]>

export const EMPTY_PAGE: ScopedMessagePage = { messages: [], nextCursor: null }

/** The page as the deployment cut it. Older deployments answer with the whole conversation instead. */
function deploymentPage(
  { messages_next_cursor: nextCursor }: ChatConversation,
  messages: StoredPage['messages'],
): StoredPage | null {
  const isCut = nextCursor !== undefined && (nextCursor !== null || messages.length <= PAGE_SIZE)
  return isCut ? { messages, nextCursor } : null
}

function cutPage(messages: StoredPage['messages'], end: number): StoredPage {
  const start = Math.max(0, end - PAGE_SIZE)
  const page = messages.slice(start, end)
  return { messages: page, nextCursor: (start > 0 && page[0]?.id) || null }
}

/** The newest messages of a conversation. */
function latestPage(conversation: ChatConversation): StoredPage {
  const messages = conversationMessagesForUi(conversation)
  return deploymentPage(conversation, messages) ?? cutPage(messages, messages.length)
}

/** The messages before a cursor; null when the conversation no longer holds the message that it names. */
export function olderConversationPage(
  conversation: ChatConversation,
  before: string,
): StoredPage | null {
  const messages = conversationMessagesForUi(conversation)
  const page = deploymentPage(conversation, messages)
  const end = messages.findIndex(({ id }) => id === before)
  return page ?? (end < 0 ? null : cutPage(messages, end))
}

/** Puts messages in front of those that are shown, each once. */
export function mergeOlderMessages(shown: Transcript, older: Transcript): Transcript {
  const ids = new Set(shown.map(({ id }) => id))
  return [...older.filter(({ id }) => !ids.has(id)), ...shown]
}

/**
 * The newest messages of a conversation below the older ones that are shown. Where the two don't meet,
 * something is missing in between, which the newest page then has to bring.
 */
export function renewPage(
  shown: ScopedMessagePage,
  conversation: ChatConversation,
  followed: LiveAnswer | null = null,
): ScopedMessagePage {
  const latest = latestPage(conversation)
  const ids = new Set(latest.messages.map(({ id }) => id))
  const meeting = shown.messages.findIndex(({ id }) => ids.has(id))
  const older = shown.messages.slice(0, Math.max(0, meeting)).filter(isStored)
  return {
    messages: renewTranscript(shown.messages, [...older, ...latest.messages], followed),
    nextCursor: meeting > 0 ? shown.nextCursor : latest.nextCursor,
  }
}

const isStored = (message: ChatMessage): message is StoredMessage => message.kind === 'stored'
