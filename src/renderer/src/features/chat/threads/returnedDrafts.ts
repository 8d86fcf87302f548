import { withReturned } from '@shared/text/withReturned'
import type { StoreApi } from 'zustand/vanilla'
import { UNCONFIRMED } from '@renderer/services/chatStream'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import {
  createReturnedMessages,
  type ReturnedMessages,
} from '@renderer/services/drafts/returnedMessages'
import {
  holdsSent,
  keepSent,
  sentFrom,
  type SentText,
  takeFromDraft,
} from '@renderer/services/drafts/sentMessages'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import type { Connection } from '@renderer/services/session/connection'
import { type TurnFollower, UNSENT } from '../turns/createTurnFollower'
import { hasTakenSteer } from '../turns/deliverSteer'
import type { ChatThreadState } from './chatSessionTypes'
import {
  conversationChatKey,
  createChatThread,
  isLocalChatKey,
  type ChatThread,
  type ChatThreadKey,
} from './chatThread'
import type { ConversationList } from './conversationList'
import { findBegunChat } from './findBegunChat'
import { EMPTY_COMPOSER } from './outgoingMessages'
import type { ActivationPorts, ThreadActivation } from './threadActivation'
import { draftKeyOf, isIn } from './threadDrafts'

interface ReturnedDraftPorts extends Pick<ActivationPorts, 'drafts'> {
  connection(): Connection | null
  list: ConversationList
  threads: ThreadActivation
  followerOf(key: ChatThreadKey): TurnFollower | null
}

/** What somebody has sent, and finds in the field of its thread again. */
export interface ReturnedDrafts {
  /**
   * Takes out of a draft what was sent from there and has arrived after all, and shows the chat that began with
   * it. Says so as long as nobody knows. `isJustRead`: the thread shows what its chat holds by now.
   */
  settleDraft(key: ChatThreadKey, isJustRead?: boolean): void
  /** Something in this text from the thread's draft may have arrived, and it will soon be known. */
  isDoubtful(key: ChatThreadKey, text: string): boolean
}

export function createReturnedDrafts(
  store: StoreApi<ChatThreadState>,
  { connection, drafts, followerOf, list, threads }: ReturnedDraftPorts,
): ReturnedDrafts {
  /** A person who signs in again is told anew. */
  const messagesOf = new WeakMap<Connection, ReturnedMessages>()
  const threadOf = (key: ChatThreadKey) =>
    store.getState().chatThreads.get(key) ?? createChatThread({ key })

  function returnedMessages(current: Connection): ReturnedMessages {
    const known = messagesOf.get(current) ?? createReturnedMessages(drafts)
    messagesOf.set(current, known)
    return known
  }

  function settleDraft(key: ChatThreadKey, isJustRead = false) {
    const current = connection()
    if (!current) return
    const thread = threadOf(key)
    const stored = thread.messages.filter((message) => message.kind === 'stored')
    const chat = { draft: draftKeyOf(thread), stored, isUnderWay: isIn(thread) }
    returnedMessages(current).settle(chat, async (message) => {
      if (message.turnId || message.after === undefined) await seek(key, message, current)
      // Its transcript tells, and whoever opens it reads that by themselves.
      else if (thread.isRead && !isJustRead) await readAgain(key, current)
    })
  }

  async function readAgain(key: ChatThreadKey, { session }: Connection) {
    await followerOf(key)
      ?.refresh()
      .catch(() => undefined)
    if (!session.signal.aborted) threads.updateThread(key, withoutWarning)
  }

  /** Finds out what has become of a message that no transcript would show here. */
  async function seek(key: ChatThreadKey, message: SentText, current: Connection) {
    const show = (error: string | null) =>
      threads.updateThread(key, (thread) =>
        // Another window may have been quicker, or somebody has written something else.
        holdsSent(thread.draft, message.text) ? { ...thread, error } : withoutWarning(thread),
      )
    show(UNCONFIRMED)
    const found = await (
      message.turnId
        ? hasTakenSteer(current, threadOf(key).conversationId, message)
        : findChatOf(key, message, current)
    ).catch(() => undefined)
    if (found === undefined || current.session.signal.aborted) return
    if (!found) return show(UNSENT)
    const thread = threadOf(key)
    const isOffered = holdsSent(thread.draft, message.text)
    takeFromDraft(drafts, draftKeyOf(thread), message)
    show(null)
    if (found === true) return
    const isBegun = thread.conversationId !== null || thread.messages.length > 0
    if (isBegun || !isOffered) return void list.refreshChatConversations()
    if (store.getState().conversationIdToKey.has(found.id)) return moveDraft(key, found.id)
    const { activeChatKey, fallbackComposerChatKey } = store.getState()
    // Its draft is on screen since the start, and so is the chat now.
    if (activeChatKey === null && fallbackComposerChatKey === key) threads.activeKey()
    threads.updateThread(key, (now) => ({ ...now, status: 'idle' }))
    followerOf(key)?.receive(found)
  }

  /** Somebody has opened the chat from the list. What was written since its first message goes on there. */
  function moveDraft(from: ChatThreadKey, conversationId: string) {
    const begun = threadOf(from)
    const { attachments, draft } = begun
    // More of it may have arrived, in chats of their own.
    for (const message of sentFrom(drafts.store.getState().texts, draftKeyOf(begun)))
      keepSent(drafts, conversationChatKey(conversationId), message)
    threads.updateThread(threads.keyOf(conversationId), (thread) => ({
      ...thread,
      draft: withReturned(thread.draft, draft),
      attachments: [
        ...thread.attachments,
        ...attachments.filter(({ id }) => !thread.attachments.some((each) => each.id === id)),
      ],
    }))
    threads.updateThread(from, (thread) => ({ ...thread, ...EMPTY_COMPOSER }))
    if (store.getState().activeChatKey === from) threads.activateConversation(conversationId)
    void list.refreshChatConversations()
  }

  const findChatOf = (
    key: ChatThreadKey,
    question: SentText,
    { clock, session, transport }: Connection,
  ) =>
    readUntilAnswered(
      () =>
        findBegunChat(
          createChatClient(transport),
          question,
          threadOf(key).projectTarget,
          // Somebody may have opened it from the list meanwhile.
          (id) => isLocalChatKey(store.getState().conversationIdToKey.get(id) ?? ''),
          session.signal,
        ),
      session.signal,
      clock,
    )

  return {
    settleDraft,
    isDoubtful(key, text) {
      const current = connection()
      return (
        current !== null && returnedMessages(current).isDoubtful(draftKeyOf(threadOf(key)), text)
      )
    },
  }
}

const withoutWarning = (thread: ChatThread): ChatThread =>
  thread.error === UNCONFIRMED ? { ...thread, error: null } : thread
