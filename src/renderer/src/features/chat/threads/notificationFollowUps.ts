import { isOverdue, withTimeLimit } from '@shared/async/timeLimit'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { Connection } from '@renderer/services/session/connection'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'
import type { ChatThreadState, ChatTurnActions } from './chatSessionTypes'
import type {
  NotificationActions,
  NotificationFollowUp,
  NotificationFollowUpResult,
} from './specialActionTypes'
import type { ThreadActivation } from './threadActivation'
import type { ThreadTurns } from './threadTurns'

interface FollowUpPorts extends Pick<WorkspacePorts, 'connection' | 'status'> {
  submitChat: ChatTurnActions['submitChat']
  threads: ThreadActivation
  turns: ThreadTurns
}

const NO_SIGN_IN = 'Log in before sending a notification follow-up.'
const REMOVED = 'The notification follow-up was removed with its conversation.'

/** A connection that has died never answers, and whoever waits for it has not been told so. */
const READ_LIMIT_MS = 10_000

async function readConversation(id: string, { session, transport, clock }: Connection) {
  const read = (signal: AbortSignal) => createChatClient(transport).getChatConversation(id, signal)
  try {
    return await withTimeLimit(clock, READ_LIMIT_MS, read, session.signal)
  } catch (failure) {
    throw isOverdue(failure) ? new Error('Loomwell request timed out') : failure
  }
}

/** Replies that people write below a notification. */
export function createNotificationFollowUps(
  store: ReadableStore<ChatThreadState>,
  { connection, status, submitChat, threads, turns }: FollowUpPorts,
): NotificationActions {
  /** Whoever sends the same again before the first one has arrived gets its outcome. */
  const underWay = new Map<string, Promise<NotificationFollowUpResult>>()

  async function send(
    { conversationId, prompt }: NotificationFollowUp,
    connection: Connection,
  ): Promise<NotificationFollowUpResult> {
    const { session } = connection
    const conversation = await readConversation(conversationId, connection)
    session.signal.throwIfAborted()
    if (conversation.id !== conversationId)
      throw new Error('The notification points to a different conversation.')
    const key = threads.keyOf(conversationId)
    const isBusy = () => Boolean(turns.of(key)?.current())
    if (!isBusy()) turns.receive(conversation)
    const isQueued = isBusy()

    const waiting = new AbortController()
    const completion = new Promise<{ turnId: string }>((resolve, reject) => {
      const { signal } = waiting
      session.signal.addEventListener('abort', () => reject(session.signal.reason), { signal })
      const isTaken = submitChat({
        text: prompt,
        key,
        delivery: {
          onAccepted: ({ turnId }) => turnId && resolve({ turnId }),
          onRejected: reject,
        },
      })
      if (!isTaken)
        reject(new Error(`Unable to ${isQueued ? 'queue' : 'start'} the notification follow-up.`))
      const unsubscribe = store.subscribe(({ chatThreads }) => {
        if (!chatThreads.has(key)) reject(new Error(REMOVED))
      })
      signal.addEventListener('abort', unsubscribe)
    })
    // Nobody has to wait for it.
    completion.catch(() => undefined).finally(() => waiting.abort())
    return isQueued
      ? { status: 'queued', completion }
      : { status: 'started', ...(await completion), completion }
  }

  return {
    async submitNotificationFollowUp(reply) {
      const conversationId = reply.conversationId.trim()
      const prompt = reply.prompt.trim()
      if (!conversationId)
        throw new Error('A conversation is required for a notification follow-up.')
      if (!prompt) throw new Error('Enter a follow-up message before sending.')
      const current = connection()
      if (!current) {
        status.showError(NO_SIGN_IN)
        throw new Error(NO_SIGN_IN)
      }
      const name = JSON.stringify([current.session.userId, conversationId, prompt])
      const outcome = underWay.get(name) ?? send({ conversationId, prompt }, current)
      underWay.set(name, outcome)
      try {
        return await outcome
      } finally {
        underWay.delete(name)
      }
    },
  }
}
