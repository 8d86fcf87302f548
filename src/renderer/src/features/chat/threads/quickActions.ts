/*
 * Polls for the suggestions that belong to the newest answer on screen, and picks the ones to
 * show. A poll starts only for an answer that still awaits them; each read is compared with that
 * answer by id and merged into its thread. It ends when the suggestions are settled, another
 * answer is the newest, the time is up, the session ends or the caller stops it.
 */
import { withTimeLimit } from '@shared/async/timeLimit'
import type { Clock } from '@shared/time/clock'
import type { StoreApi } from 'zustand/vanilla'
import {
  conversationMessagesForUi,
  replaceMessage,
  type StoredMessage,
  type Transcript,
} from '@renderer/features/transcript'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'
import { readUntil } from '../turns/readUntil'
import type { ChatThreadState } from './chatSessionTypes'
import { activeThread } from './selectors'
import type { QuickActionActions } from './specialActionTypes'
import type { ThreadActivation } from './threadActivation'

const QUICK_ACTIONS_POLL_INTERVAL_MS = 500
/**
 * Limits both a whole poll and the age up to which an answer without a status is awaited. With
 * pauses of 500 ms, that leaves room for about 60 reads.
 */
const QUICK_ACTIONS_POLL_TIMEOUT_MS = 30_000
/** The newest messages are enough: the answer is the last of them. */
const READ_MESSAGES = 10
const MAX_ACTIONS = 5

/** The newest answer, if it is one that a person may go on from. */
export function latestOrdinaryAnswer(messages: Transcript): StoredMessage | null {
  // System messages are skipped: in user, assistant, system the answer is at index 1. If a user
  // message comes last, it is found here and the result is null.
  const place = messages.findLastIndex(({ role }) => role !== 'system')
  const answer = messages[place]
  if (answer?.kind !== 'stored' || answer.role !== 'assistant' || !answer.text.trim()) return null
  if (answer.completionStatus === 'failed' || answer.completionStatus === 'incomplete') return null
  const question = messages.slice(0, place).findLast(({ role }) => role === 'user')
  const isAsked = question && !(question.kind === 'stored' && question.origin === 'schedule')
  return isAsked ? answer : null
}

/** The suggestions as they are shown: each once, and not too many. */
export function quickActionsOf({ quickActions, quickActionsStatus }: StoredMessage): string[] {
  if (quickActionsStatus !== 'complete') return []
  // Trimming comes before the set, so that "Yes" and "Yes " count as one, and the cut comes last,
  // so that duplicates take up none of the five places.
  const texts = quickActions.map((action) => action.trim()).filter(Boolean)
  return [...new Set(texts)].slice(0, MAX_ACTIONS)
}

/** An answer without a word about suggestions may still get some while it is new. */
function isAwaited({ createdAt, quickActionsStatus }: StoredMessage, clock: Clock): boolean {
  if (quickActionsStatus)
    return quickActionsStatus !== 'complete' && quickActionsStatus !== 'failed'
  // A date that cannot be parsed gives NaN, and the comparison is then false: such an answer is
  // not awaited.
  return clock.now() - Date.parse(createdAt ?? '') < QUICK_ACTIONS_POLL_TIMEOUT_MS
}

export function createQuickActions(
  store: StoreApi<ChatThreadState>,
  { connection, threads }: Pick<WorkspacePorts, 'connection'> & { threads: ThreadActivation },
): QuickActionActions {
  function show(key: string, fresh: StoredMessage) {
    threads.updateThread(key, (thread) => {
      const held = latestOrdinaryAnswer(thread.messages)
      // The thread may have moved on during the read, so its state is checked again at the moment
      // of writing.
      if (thread.status === 'streaming' || held?.id !== fresh.id) return thread
      const { quickActions, quickActionsStatus } = fresh
      const isSame =
        held.quickActionsStatus === quickActionsStatus &&
        held.quickActions.join('\n') === quickActions.join('\n')
      if (isSame) return thread
      // Only the two suggestion fields are taken over; the rest of the held message stays as it
      // is.
      const renewed = { ...held, quickActions, quickActionsStatus }
      return { ...thread, messages: replaceMessage(thread.messages, held.id, renewed) }
    })
  }

  return {
    awaitQuickActions() {
      const life = new AbortController()
      const current = connection()
      const { key, conversationId, messages, status } = activeThread(store.getState())
      const answer = status === 'streaming' ? null : latestOrdinaryAnswer(messages)
      if (!current || !conversationId || !answer || !isAwaited(answer, current.clock))
        return () => {}
      const { clock, session, transport } = current
      const client = createChatClient(transport)
      const page = { limit: READ_MESSAGES }
      const read = (signal: AbortSignal) => client.getChatConversation(conversationId, signal, page)
      const isSettled = (conversation: Awaited<ReturnType<typeof read>>) => {
        const fresh = latestOrdinaryAnswer(conversationMessagesForUi(conversation))
        // Another answer is the newest by now, so there is nothing left to wait for.
        if (fresh?.id !== answer.id) return true
        show(key, fresh)
        return !isAwaited(fresh, clock)
      }
      withTimeLimit(
        clock,
        QUICK_ACTIONS_POLL_TIMEOUT_MS,
        (signal) =>
          readUntil(
            { clock, port: { read } },
            (attempt) => (attempt === 0 ? 0 : QUICK_ACTIONS_POLL_INTERVAL_MS),
            isSettled,
            signal,
          ),
        life.signal,
        session.signal,
      ).catch(() => undefined) // An answer can do without suggestions.
      return () => life.abort()
    },
  }
}
