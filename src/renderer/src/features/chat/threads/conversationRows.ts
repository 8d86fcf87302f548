import { hasTurnFailed, messageText, turnWait } from '@renderer/features/transcript'
import type { ConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'
import {
  projectIdOf,
  threadHasUnsentContent,
  type ChatThread,
  type ChatThreadKey,
  type ChatThreads,
  type ProjectTarget,
  type SidebarStatus,
} from './chatThread'

const MAX_TITLE_LENGTH = 80
const ELLIPSIS = '...'

/** What a conversation is called until the deployment has found a title. */
function placeholderTitleFromPrompt(prompt: string): string {
  const title = prompt.replace(/\s+/g, ' ').trim()
  if (title.length <= MAX_TITLE_LENGTH) return title || 'New chat'
  return title.slice(0, MAX_TITLE_LENGTH - ELLIPSIS.length).trimEnd() + ELLIPSIS
}

export const newestFirst = (one: ConversationSummary, other: ConversationSummary): number =>
  Date.parse(other.updated_at) - Date.parse(one.updated_at) || 0

/** Puts the conversation into the list in place of its older record, newest first. */
export const upsertChatConversation = (
  conversations: readonly ConversationSummary[],
  conversation: ConversationSummary,
): ConversationSummary[] =>
  [conversation, ...conversations.filter(({ id }) => id !== conversation.id)].sort(newestFirst)

/** Lists, besides what the deployment knows, the threads that hold something it has not got yet. */
export function visibleChatConversations(
  threads: ChatThreads,
  conversations: readonly ConversationSummary[],
  now: number,
): ConversationSummary[] {
  const listed = new Set(conversations.map(({ id }) => id))
  const unsaved = Array.from(threads.values())
    .filter(({ conversationId, key }) => conversationId === null && !listed.has(key))
    .flatMap((thread) => rowOf(thread, now) ?? [])
  return [...unsaved, ...conversations].sort(newestFirst)
}

function rowOf(thread: ChatThread, now: number): ConversationSummary | null {
  const first = thread.messages.find(({ role }) => role === 'user')
  if (!first && !threadHasUnsentContent(thread)) return null
  const prompt = first ? messageText(first) : ((thread.draft.trim() || thread.pendingTitle) ?? '')
  const time = first?.kind === 'sent' ? first.sentAtMs : now
  return pendingSummary(thread.key, prompt, thread.projectTarget, time)
}

/** A conversation that the deployment has not described yet. */
export function pendingSummary(
  id: string,
  prompt: string,
  target: ProjectTarget | null,
  timeMs: number,
): ConversationSummary {
  const time = new Date(timeMs).toISOString()
  return {
    id,
    project_id: projectIdOf(target),
    title: placeholderTitleFromPrompt(prompt),
    created_at: time,
    updated_at: time,
  }
}

function sidebarStatus({ status, messages }: ChatThread): SidebarStatus | null {
  if (status === 'streaming') return turnWait(messages) === 'approval' ? 'waiting' : status
  if (status === 'done-unread') return hasTurnFailed(messages) ? 'error' : status
  return status === 'error' ? status : null
}

export const conversationSidebarStatuses = (
  threads: ChatThreads,
): ReadonlyMap<ChatThreadKey, SidebarStatus> =>
  new Map(
    Array.from(threads.values()).flatMap((thread) => {
      const status = sidebarStatus(thread)
      return status ? [[thread.key, status] as const] : []
    }),
  )

/** The threads that hold something unsent. */
export const conversationDraftFlags = (threads: ChatThreads): ReadonlySet<ChatThreadKey> =>
  new Set(
    Array.from(threads.values())
      .filter(threadHasUnsentContent)
      .map(({ key }) => key),
  )
