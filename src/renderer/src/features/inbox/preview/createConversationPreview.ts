import { latest } from '@shared/async/latest'
import { withTimeLimit } from '@shared/async/timeLimit'
import { sleep } from '@shared/time/clock'
import { createStore } from 'zustand/vanilla'
import type { NotificationFollowUpResult } from '@renderer/features/chat'
import { conversationMessagesForUi, type StoredMessage } from '@renderer/features/transcript'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { formatChatUiError } from '@renderer/services/chatStream/chatFailure'
import type {
  ChatConversation,
  ChatConversationMessage,
} from '@renderer/services/loomwell/chatConversation'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import type { Connection } from '@renderer/services/session/connection'

const READ_EVERY_MS = 500
const READ_LIMIT_MS = 3000
/** A long conversation may take a while; a connection that has died never answers. */
const FIRST_READ_LIMIT_MS = 20_000
const SUGGESTIONS_MS = 15_000
/** For an answer whose suggestions nobody has begun to write yet. */
const SUGGESTIONS_GRACE_MS = 5000
const ANSWER_MS = 30_000
/** An answer that takes longer still comes, but nobody waits for it before they write on. */
const LATER_EVERY_MS = 5000

export interface ConversationPreviewState {
  readonly status: 'loading' | 'ready' | 'error'
  readonly title: string
  readonly messages: readonly StoredMessage[]
  /** A reply is on its way, or is being answered. */
  readonly isPending: boolean
  /** The suggestions belong to an answer that has a reply already. */
  readonly isReplied: boolean
  /** The agent goes on only after somebody has allowed what it wants to do. */
  readonly awaitsApproval: boolean
  /** Why the last reply was not sent. */
  readonly failure: string | null
}

export interface ConversationPreview {
  readonly store: ReadableStore<ConversationPreviewState>
  /** Reads the conversation, until the returned function is called. A reply goes its way also after that. */
  start(): () => void
  /** Resolves with whether the chat took the reply. */
  sendFollowUp(prompt: string, onTaken: () => void): Promise<boolean>
}

export interface ConversationPreviewPorts {
  connection: Connection
  conversationId: string
  submit(reply: { conversationId: string; prompt: string }): Promise<NotificationFollowUpResult>
}

/** A stored conversation beside the inbox. The chats answer what is written there; here it is read again. */
export function createConversationPreview({
  connection: { session, transport, clock },
  conversationId,
  submit,
}: ConversationPreviewPorts): ConversationPreview {
  const client = createChatClient(transport)
  const store = createStore<ConversationPreviewState>(() => ({
    status: 'loading',
    title: '',
    messages: [],
    isPending: false,
    isReplied: false,
    awaitsApproval: false,
    failure: null,
  }))
  /** One reads at a time: a reply ends the wait for suggestions. */
  const watching = latest()
  let life = new AbortController()

  async function read(signal: AbortSignal): Promise<ChatConversation> {
    const conversation = await client.getChatConversation(conversationId, signal)
    signal.throwIfAborted()
    const messages = conversationMessagesForUi(conversation)
    const awaitsApproval = conversation.active_turn?.status === 'awaiting_approval'
    store.setState({ status: 'ready', title: conversation.title, messages, awaitsApproval })
    return conversation
  }

  /** Null when it could not be read this time. */
  const readAgain = (limitMs: number, signal: AbortSignal): Promise<ChatConversation | null> =>
    withTimeLimit(clock, limitMs, read, signal).catch((failure: unknown) => {
      signal.throwIfAborted()
      console.warn('[inbox-preview] failed to load conversation', failure)
      return null
    })

  async function readUntil(
    isSo: (conversation: ChatConversation) => boolean,
    budgetMs: number,
    signal: AbortSignal,
    everyMs = READ_EVERY_MS,
  ): Promise<boolean> {
    const end = clock.monotonic() + budgetMs
    for (;;) {
      await sleep(clock, everyMs, signal)
      const left = end - clock.monotonic()
      if (left <= 0) return false
      const conversation = await readAgain(Math.min(READ_LIMIT_MS, left), signal)
      if (conversation && isSo(conversation)) return true
    }
  }

  async function open(signal: AbortSignal) {
    const attempt = () =>
      withTimeLimit(clock, FIRST_READ_LIMIT_MS, read, signal).catch((failure: unknown) => {
        signal.throwIfAborted()
        console.warn('[inbox-preview] failed to load conversation', failure)
        // It is read again as long as the deployment is only away.
        store.setState({ status: 'error' })
        throw failure
      })
    let conversation = await readUntilAnswered(attempt, signal, clock)
    if (conversation.active_turn) {
      // Somebody has replied, and closed the preview before the answer was there.
      store.setState({ isReplied: true })
      const isAnswered = (now: ChatConversation) => {
        conversation = now
        return !now.active_turn
      }
      await readUntil(isAnswered, Infinity, signal, LATER_EVERY_MS)
      store.setState({ isReplied: false })
    }
    await awaitSuggestions(conversation, signal)
  }

  async function awaitSuggestions(
    conversation: ChatConversation,
    signal: AbortSignal,
    turnId?: string,
  ) {
    const budget = suggestionsBudget(conversation, turnId)
    if (budget > 0) await readUntil((now) => suggestionsBudget(now, turnId) === 0, budget, signal)
  }

  async function awaitAnswer(reply: NotificationFollowUpResult) {
    const signal = watching(life.signal, session.signal)
    const proceed = () => store.setState({ isPending: false })
    const late = clock.after(ANSWER_MS, proceed)
    try {
      const { turnId } = reply.turnId ? { turnId: reply.turnId } : await reply.completion
      const isAnswered = ({ messages }: ChatConversation) =>
        messages.some((message) => message.turn_id === turnId && isFinishedAnswer(message))
      const isSoon = await readUntil(isAnswered, ANSWER_MS, signal)
      if (!isSoon) {
        proceed()
        await readUntil(isAnswered, Infinity, signal, LATER_EVERY_MS)
      }
      store.setState({ isReplied: false, isPending: false })
      const conversation = await readAgain(READ_LIMIT_MS, signal)
      if (conversation) await awaitSuggestions(conversation, signal, turnId)
    } catch (failure) {
      // A reply that waited for the end of a turn may still be refused.
      if (!signal.aborted)
        store.setState({ failure: formatChatUiError(failure), isPending: false, isReplied: false })
    } finally {
      late()
    }
  }

  return {
    store,
    start() {
      life = new AbortController()
      const signal = watching(life.signal, session.signal)
      open(signal).catch(() => {
        // The state says so already, or nobody looks any more.
      })
      return () => life.abort()
    },

    async sendFollowUp(text, onTaken) {
      const prompt = text.trim()
      if (!prompt || store.getState().isPending) return false
      store.setState({ isPending: true, failure: null })
      try {
        const reply = await submit({ conversationId, prompt })
        onTaken()
        store.setState({ isReplied: true })
        void awaitAnswer(reply)
        return true
      } catch (failure) {
        if (session.signal.aborted) return false
        console.warn('[inbox-preview] follow-up failed', failure)
        // The person sees what the conversation holds before they can send it a second time.
        if (!life.signal.aborted) await readAgain(READ_LIMIT_MS, life.signal).catch(() => null)
        store.setState({ failure: formatChatUiError(failure), isPending: false })
        return false
      }
    },
  }
}

const UNFINISHED = ['incomplete', 'generating', 'running']

const isFinishedAnswer = ({ role, completion_status }: ChatConversationMessage): boolean =>
  role === 'assistant' && !UNFINISHED.includes(completion_status ?? '')

/** How long suggestions below an answer may still take; 0 when none are to come. */
function suggestionsBudget({ messages }: ChatConversation, turnId?: string): number {
  const isWriting = messages.some(
    ({ role, quick_actions_status }) =>
      role === 'assistant' && quick_actions_status === 'generating',
  )
  if (isWriting) return SUGGESTIONS_MS
  // Below other answers they have been there for long, or will never be.
  const question = messages.findLastIndex(
    ({ role, origin, turn_id }) =>
      role === 'user' && (turnId ? turn_id === turnId : origin === 'schedule'),
  )
  const answer = messages.slice(question + 1).find(({ role }) => role === 'assistant')
  const isAwaited = question >= 0 && answer && answer.quick_actions_status == null
  return isAwaited ? SUGGESTIONS_GRACE_MS : 0
}
