/*
 * Makes a turn follower for a thread when one is asked for, and keeps it in a map by thread key
 * beside the connection it was made for. The port is the follower's way back into the window:
 * progress, conversations read again and events arrive there and go on to the thread, the
 * conversation list, the drafts and the projects. The port looks the thread up in the store
 * whenever it needs it, because the thread object is replaced with each change. A different
 * connection object makes the next lookup build a new follower.
 */
import type { StoreApi } from 'zustand/vanilla'
import { withTimeLimit } from '@shared/async/timeLimit'
import { type NextFrame, nextFrame } from '@renderer/kit/lib/nextFrame'
import {
  conversationMessagesForUi,
  messageText,
  renewTranscript,
} from '@renderer/features/transcript'
import { UNCONFIRMED } from '@renderer/services/chatStream'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import { parseConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'
import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import type { Connection } from '@renderer/services/session/connection'
import { takeFromDraft } from '@renderer/services/drafts/sentMessages'
import { createTurnFollower, type TurnFollower } from '../turns/createTurnFollower'
import type { TurnChange, TurnPort, TurnStatus } from '../turns/turnPort'
import type { ChatThreadState } from './chatSessionTypes'
import { createChatThread, type ChatThread, type ChatThreadKey } from './chatThread'
import type { ConversationList } from './conversationList'
import { pendingSummary } from './conversationRows'
import { findBegunChat } from './findBegunChat'
import { rejectReplies, withInterruptedQuestion } from './outgoingMessages'
import { createReturnedDrafts, type ReturnedDrafts } from './returnedDrafts'
import { draftKeyOf } from './threadDrafts'
import { describedBy, type ActivationPorts, type ThreadActivation } from './threadActivation'

export interface ThreadTurnPorts extends Pick<ActivationPorts, 'drafts' | 'project'> {
  connection(): Connection | null
  list: ConversationList
  threads: ThreadActivation
  nextFrame?: NextFrame
}

/** The turns of all threads. Each thread follows one at a time, also while another is on screen. */
export interface ThreadTurns extends ReturnedDrafts {
  /** Null while nobody is signed in. */
  of(key: ChatThreadKey): TurnFollower | null
  /** Shows a conversation that was read in its thread, and follows what it runs. */
  receive(conversation: ChatConversation): ChatThread
  /** The deployment has no such conversation any more. What the window holds of it stays. */
  loseConversation(key: ChatThreadKey): void
  /** The thread is gone. */
  drop(key: ChatThreadKey): void
}

/** How long somebody who leaves waits for a stop to arrive. */
const LEAVE_LIMIT_MS = 3000
const GONE = 'This chat no longer exists. Your next message starts a new one.'
const STATUSES = { streaming: 'streaming', stopped: 'cancelled', failed: 'error' } as const

export function createThreadTurns(
  store: StoreApi<ChatThreadState>,
  { connection, drafts, list, threads, project, ...display }: ThreadTurnPorts,
): ThreadTurns {
  // The connection is kept beside the follower so that a lookup can tell whether the follower
  // belongs to the present session.
  const followers = new Map<ChatThreadKey, { connection: Connection; follower: TurnFollower }>()
  // The fallback thread is not put in the store. It only spares callers a check for a key that has
  // no thread.
  const threadOf = (key: ChatThreadKey) =>
    store.getState().chatThreads.get(key) ?? createChatThread({ key })
  const isActive = (key: ChatThreadKey) => store.getState().activeChatKey === key

  const isKnown = (id: string) => store.getState().conversationIdToKey.has(id)
  // The lookup can be handed over here because function declarations are hoisted. It must not be
  // called with a connection before this function has run on, since it reaches a set that is
  // initialised further down.
  const { settleDraft, isDoubtful } = createReturnedDrafts(store, {
    connection,
    drafts,
    list,
    threads,
    followerOf: of,
  })

  // A turn that is done leaves 'idle' on the thread on screen and 'done-unread' on another one.
  // The other outcomes are translated by the table, so 'stopped' becomes 'cancelled' wherever the
  // thread is.
  const statusOf = (key: ChatThreadKey, status: TurnStatus): ChatThread['status'] => {
    if (status !== 'done') return STATUSES[status]
    return isActive(key) ? 'idle' : 'done-unread'
  }
  // The status is taken out of the change because a turn names its states differently from a
  // thread. A change without a status, such as one that carries only messages, leaves both the
  // thread's status and its interrupted mark as they were.
  const changed = (thread: ChatThread, { status, ...change }: TurnChange): ChatThread => ({
    ...thread,
    ...change,
    ...(status && { status: statusOf(thread.key, status), isInterrupted: false }),
  })

  /** A turn that nobody has followed to its end may be over when its conversation is read again. */
  const resumed = (thread: ChatThread, { active_turn }: ChatConversation): ChatThread =>
    thread.isInterrupted && !active_turn
      ? { ...thread, status: statusOf(thread.key, 'done'), isInterrupted: false }
      : thread

  /** A conversation that was begun here is listed before the deployment describes it. */
  function listConversation(key: ChatThreadKey, conversationId: string, nowMs: number) {
    // A row that is there already stays, so the provisional summary cannot replace a fuller
    // description.
    const isListed = store.getState().chatConversations.some(({ id }) => id === conversationId)
    if (isListed) return
    const { messages, projectTarget } = threadOf(key)
    const question = messages.findLast(({ role }) => role === 'user')
    const prompt = question ? messageText(question) : ''
    list.put(pendingSummary(conversationId, prompt, projectTarget, nowMs))
  }

  function loseConversation(key: ChatThreadKey) {
    // Both are read before the update, which clears the id and filters the queue; the steps around
    // it still need the old values.
    const { conversationId, queuedMessages } = threadOf(key)
    if (conversationId) list.remove(conversationId)
    // Messages without a delivery stay in the queue and can move to a new chat. Those with one are
    // taken out, and their senders are dealt with after the update.
    threads.updateThread(key, (thread) => ({
      ...thread,
      conversationId: null,
      isGone: true,
      status: 'error',
      error: GONE,
      queuedMessages: thread.queuedMessages.filter(({ delivery }) => !delivery),
    }))
    rejectReplies(queuedMessages)
  }

  function portOf(key: ChatThreadKey, { clock, transport, events }: Connection): TurnPort {
    const client = createChatClient(transport)
    return {
      messages: () => threadOf(key).messages,
      show: (change) => threads.updateThread(key, (thread) => changed(thread, change)),
      renew(conversation, followed, change) {
        const stored = conversationMessagesForUi(conversation)
        threads.bindConversation(key, conversation.id)
        threads.updateThread(key, (thread) => {
          // The thread had not been read and its error said that an outcome was unconfirmed. The
          // conversation at hand answers that, so the error goes, unless the change brings an
          // error of its own, which is spread later and wins.
          const isKnownNow = !thread.isRead && thread.error === UNCONFIRMED
          // Later spreads win: the description of the conversation comes after the status and the
          // change, and the merged transcript comes last.
          const renewed = {
            ...changed(resumed(thread, conversation), {
              ...(isKnownNow && { error: null }),
              ...change,
            }),
            ...describedBy(thread, conversation),
            messages: renewTranscript(thread.messages, stored, followed),
          }
          // This asks the thread as it was before the renewal, because the renewed one may have
          // lost its interrupted mark already.
          return thread.isInterrupted
            ? withInterruptedQuestion(renewed, Boolean(conversation.active_turn))
            : renewed
        })
        settleDraft(key, true)
        const row = parseConversationSummary(conversation)
        if (row) list.put(row)
        if (isActive(key)) project.selectChatProjectTarget(threadOf(key).projectTarget)
      },
      // A bound thread is read by its id. Without an id, the last sent message is the only trace:
      // if it was not accepted, the deployment is searched for a chat it may have begun, and with
      // no such message the result is null.
      read: async (signal) => {
        const { conversationId, messages, projectTarget } = threadOf(key)
        if (conversationId) return client.getChatConversation(conversationId, signal)
        const question = messages.findLast((message) => message.kind === 'sent')
        if (question?.kind !== 'sent' || question.isAccepted) return null
        return findBegunChat(client, question, projectTarget, isKnown, signal)
      },
      ended() {
        // A thread with a conversation needs neither refresh. Both run unawaited, so the end of
        // the turn does not wait for them.
        if (threadOf(key).conversationId) return
        // Whoever has stopped a new chat at once may find it on the deployment all the same.
        void list.refreshChatConversations()
        // It may have been refused because its project is gone.
        void project.refreshChatProjects()
      },
      takenLate(question) {
        takeFromDraft(drafts, draftKeyOf(threadOf(key)), { key: question.id, text: question.text })
        // The message is found by identity, and a thread that does not hold it is returned
        // unchanged instead of being copied.
        threads.updateThread(key, (thread) =>
          thread.messages.includes(question)
            ? { ...thread, messages: thread.messages.filter((each) => each !== question) }
            : thread,
        )
        void list.refreshChatConversations()
      },
      gone: () => loseConversation(key),
      listener: {
        // The id is bound first, then the row is made from the question the thread holds. An
        // acknowledgement without an id changes nothing.
        onAck({ conversationId }) {
          if (!conversationId) return
          threads.bindConversation(key, conversationId)
          listConversation(key, conversationId, clock.now())
        },
        onTitle(conversation) {
          const row = parseConversationSummary(conversation)
          if (row) list.put(row)
        },
        onActivity(activity) {
          const { conversationId } = threadOf(key)
          // The map is asked directly, since the usual lookup could create a follower just to
          // report an activity. Without a current turn the id is null.
          const turnId = followers.get(key)?.follower.current()?.turnId ?? null
          if (conversationId) events.dispatchChatActivity({ conversationId, turnId, activity })
        },
        // What a schedule or a workflow has asked, nobody waits for.
        shouldNotifyOnSuccess() {
          // The last user message decides. A stored one with an origin gives false; a stored one
          // with a null origin, one just sent, or no question at all gives true.
          const question = threadOf(key).messages.findLast(({ role }) => role === 'user')
          return question?.kind !== 'stored' || question.origin === null
        },
      },
    }
  }

  /** Whoever stops an agent and goes elsewhere at once has stopped it all the same. */
  const followed = new WeakSet<Connection>()
  // Each lookup of a follower comes through here, so the set keeps the callback from being
  // registered twice for one connection. Being weak, it does not hold on to old connections.
  function finishBeforeLeaving(current: Connection) {
    if (followed.has(current)) return
    followed.add(current)
    current.beforeLeaving(async () => {
      // The followers are collected when somebody leaves, not when the callback is registered, so
      // threads begun later are included.
      const stopsSent = (signal: AbortSignal) =>
        Promise.all([...followers.values()].map(({ follower }) => follower.stopSent(signal)))
      // A stop that fails or takes longer than the limit is swallowed, so this callback still
      // resolves.
      await withTimeLimit(current.clock, LEAVE_LIMIT_MS, stopsSent).catch(() => undefined)
    })
  }

  function of(key: ChatThreadKey): TurnFollower | null {
    const current = connection()
    if (!current) return null
    finishBeforeLeaving(current)
    const known = followers.get(key)
    if (known?.connection === current) return known.follower
    // The port comes last, so nothing of the same name in the display options or the connection
    // can replace it.
    const host = { nextFrame, ...display, ...current, port: portOf(key, current) }
    const follower = createTurnFollower(host)
    followers.set(key, { connection: current, follower })
    return follower
  }

  return {
    of,
    settleDraft,
    isDoubtful,
    receive(conversation) {
      const key = threads.keyOf(conversation.id)
      // With nobody signed in there is no follower, and the thread is returned as the store holds
      // it.
      of(key)?.receive(conversation)
      return threadOf(key)
    },
    loseConversation,
    drop(key) {
      // Reading the map avoids making a follower only to drop it. A second drop of the same key
      // does nothing.
      followers.get(key)?.follower.drop()
      followers.delete(key)
    },
  }
}
