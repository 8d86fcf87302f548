import { untilAborted } from '@shared/async/untilAborted'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { Connection } from '@renderer/services/session/connection'
import type { WorkspacePorts } from '@renderer/services/workspacePorts'
import type { ChatTurnActions } from './chatSessionTypes'
import type { ChatThreadKey } from './chatThread'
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

const aborted = () => new DOMException('Notification follow-up aborted.', 'AbortError')

/** Replies that people write below a notification. */
export function createNotificationFollowUps({
  connection,
  status,
  submitChat,
  threads,
  turns,
}: FollowUpPorts): NotificationActions {
  /** Replies that are sent although nobody waited for the outcome: who tries again gets that one. */
  const sent = new Map<string, Promise<NotificationFollowUpResult>>()

  /** The thread of the conversation as it is by now, and whether a turn runs in it. */
  async function readThread(id: string, { transport }: Connection, signal?: AbortSignal) {
    const conversation = await createChatClient(transport).getChatConversation(id, signal)
    if (signal?.aborted) throw aborted()
    if (conversation.id !== id)
      throw new Error('The notification points to a different conversation.')
    const key = threads.keyOf(id)
    const isBusy = () => Boolean(turns.of(key)?.current())
    if (!isBusy()) turns.receive(conversation)
    return { key, isBusy: isBusy() }
  }

  function send(
    text: string,
    { key, isBusy }: { key: ChatThreadKey; isBusy: boolean },
    { session }: Connection,
  ): Promise<NotificationFollowUpResult> {
    let isTaken = false
    const completion = new Promise<{ turnId: string }>((resolve, reject) => {
      session.signal.addEventListener('abort', () => reject(aborted()))
      isTaken = submitChat({
        text,
        key,
        delivery: {
          onAccepted: ({ turnId }) => turnId && resolve({ turnId }),
          onRejected: reject,
        },
      })
    })
    completion.catch(() => undefined) // Nobody has to wait for it.
    if (!isTaken)
      throw new Error(`Unable to ${isBusy ? 'queue' : 'start'} the notification follow-up.`)
    return isBusy
      ? Promise.resolve({ status: 'queued', completion })
      : completion.then(({ turnId }) => ({ status: 'started', turnId, completion }))
  }

  async function submit(
    { conversationId, prompt, signal }: NotificationFollowUp,
    current: Connection,
  ) {
    const name = JSON.stringify([current.session.userId, conversationId, prompt])
    const known = sent.get(name)
    const outcome =
      known ?? send(prompt, await readThread(conversationId, current, signal), current)
    sent.set(name, outcome)
    const forget = () => void sent.delete(name)
    outcome.catch(forget)
    const result = await untilAborted(outcome, signal)
    forget()
    return result
  }

  return {
    async submitNotificationFollowUp({ signal, ...reply }) {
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
      if (signal?.aborted) throw aborted()
      try {
        return await submit({ conversationId, prompt, signal }, current)
      } catch (failure) {
        throw signal?.aborted ? aborted() : failure
      }
    },
  }
}
