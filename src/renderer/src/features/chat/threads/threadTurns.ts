import type { StoreApi } from 'zustand/vanilla'
import { withTimeLimit } from '@shared/async/timeLimit'
import { nextFrame } from '@renderer/kit/lib/nextFrame'
import {
  conversationMessagesForUi,
  messageText,
  renewTranscript,
} from '@renderer/features/transcript'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import { parseConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'
import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import type { Connection } from '@renderer/services/session/connection'
import {
  holdsSent,
  returnedTexts,
  sentFrom,
  type SentText,
  takeFromDraft,
} from '@renderer/services/drafts/sentMessages'
import { createTurnFollower, type TurnFollower } from '../turns/createTurnFollower'
import { withoutTakenFiles } from './keptFiles'
import { hasTakenSteer } from '../turns/deliverSteer'
import type { TurnChange, TurnPort, TurnStatus } from '../turns/turnPort'
import type { ChatThreadState } from './chatSessionTypes'
import { createChatThread, isLocalChatKey, type ChatThread, type ChatThreadKey } from './chatThread'
import type { ConversationList } from './conversationList'
import { pendingSummary } from './conversationRows'
import { findBegunChat } from './findBegunChat'
import { rejectReplies, UNCONFIRMED, withInterruptedQuestion } from './outgoingMessages'
import { draftKeyOf, isIn } from './threadDrafts'
import { describedBy, type ActivationPorts, type ThreadActivation } from './threadActivation'

export interface ThreadTurnPorts extends Pick<ActivationPorts, 'drafts' | 'project'> {
  connection(): Connection | null
  list: ConversationList
  threads: ThreadActivation
  /** Runs with the next frame of the display; answers what cancels it. */
  nextFrame?(run: () => void): () => void
}

/** The turns of all threads. Each thread follows one at a time, also while another is on screen. */
export interface ThreadTurns {
  /** Null while nobody is signed in. */
  of(key: ChatThreadKey): TurnFollower | null
  /** Shows a conversation that was read in its thread, and follows what it runs. */
  receive(conversation: ChatConversation): ChatThread
  /**
   * Takes out of a draft what was sent from there and has arrived after all, and shows the chat that began with
   * it. Says so as long as nobody knows. `lostId` names a message that was sent once more, and is lost again.
   */
  settleDraft(key: ChatThreadKey, lostId?: string): void
  /** Whether it is still to be found out if something in the thread's draft has arrived. */
  isDoubtful(key: ChatThreadKey): boolean
  /** The deployment has no such conversation any more. What the window holds of it stays. */
  loseConversation(key: ChatThreadKey): void
  /** The thread is gone. */
  drop(key: ChatThreadKey): void
}

/** How long somebody who leaves waits for a stop to arrive. */
const LEAVE_LIMIT_MS = 3000
const UNSENT = 'This message was not sent.'
const GONE = 'This chat no longer exists. Your next message starts a new one.'
const STATUSES = { streaming: 'streaming', stopped: 'cancelled', failed: 'error' } as const

export function createThreadTurns(
  store: StoreApi<ChatThreadState>,
  { connection, drafts, list, threads, project, ...display }: ThreadTurnPorts,
): ThreadTurns {
  const followers = new Map<ChatThreadKey, { connection: Connection; follower: TurnFollower }>()
  const threadOf = (key: ChatThreadKey) =>
    store.getState().chatThreads.get(key) ?? createChatThread({ key })
  const isActive = (key: ChatThreadKey) => store.getState().activeChatKey === key

  const isKnown = (id: string) => store.getState().conversationIdToKey.has(id)
  /** The messages whose outcome is being found out. */
  const seeking = new Set<string>()
  /** What was looked for since somebody has signed in. */
  const soughtIn = new WeakMap<Connection, Set<string>>()

  function settleDraft(key: ChatThreadKey, lostId?: string) {
    const current = connection()
    if (!current) return
    const sought = soughtIn.get(current) ?? new Set()
    soughtIn.set(current, sought)
    if (lostId) sought.delete(lostId)
    const thread = threadOf(key)
    const stored = thread.messages.filter((message) => message.kind === 'stored')
    for (const message of returnedTexts(drafts, draftKeyOf(thread), stored, isIn(thread))) {
      const isShownHere = !message.turnId && message.after !== undefined
      if (isShownHere || sought.has(message.key)) continue
      sought.add(message.key)
      void seek(key, message, current)
    }
  }

  /** Finds out what has become of a message that no transcript would show here. */
  async function seek(key: ChatThreadKey, message: SentText, current: Connection) {
    const show = (error: string | null) =>
      threads.updateThread(key, (thread) => {
        if (holdsSent(thread.draft, message.text)) return { ...thread, error }
        // Another window was quicker, or somebody has written something else.
        return thread.error === UNCONFIRMED ? { ...thread, error: null } : thread
      })
    show(UNCONFIRMED)
    seeking.add(message.key)
    const found = await (
      message.turnId
        ? hasTakenSteer(current, threadOf(key).conversationId, message)
        : findChatOf(key, message, current)
    ).catch(() => undefined)
    seeking.delete(message.key)
    if (found === undefined || current.session.signal.aborted) return
    if (!found) return show(UNSENT)
    const thread = threadOf(key)
    const isOffered = holdsSent(thread.draft, message.text)
    takeFromDraft(drafts, draftKeyOf(thread), message)
    show(null)
    if (found === true) return
    const isBegun = thread.conversationId !== null || thread.messages.length > 0
    if (isBegun || !isOffered || isKnown(found.id)) return void list.refreshChatConversations()
    const { activeChatKey, fallbackComposerChatKey } = store.getState()
    // Its draft is on screen since the start, and so is the chat now.
    if (activeChatKey === null && fallbackComposerChatKey === key) threads.activeKey()
    threads.updateThread(key, (now) => ({ ...now, status: 'idle' }))
    of(key)?.receive(found)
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

  const statusOf = (key: ChatThreadKey, status: TurnStatus): ChatThread['status'] => {
    if (status !== 'done') return STATUSES[status]
    return isActive(key) ? 'idle' : 'done-unread'
  }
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
    const isListed = store.getState().chatConversations.some(({ id }) => id === conversationId)
    if (isListed) return
    const { messages, projectTarget } = threadOf(key)
    const question = messages.findLast(({ role }) => role === 'user')
    const prompt = question ? messageText(question) : ''
    list.put(pendingSummary(conversationId, prompt, projectTarget, nowMs))
  }

  function loseConversation(key: ChatThreadKey) {
    const { conversationId, queuedMessages } = threadOf(key)
    if (conversationId) list.remove(conversationId)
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
          const isFirstLook = !thread.isRead && thread.messages.length === 0
          const isKnownNow = !thread.isRead && thread.error === UNCONFIRMED
          const renewed = {
            ...changed(resumed(thread, conversation), {
              ...(isKnownNow && { error: null }),
              ...change,
            }),
            ...describedBy(thread, conversation),
            messages: renewTranscript(thread.messages, stored, followed),
            ...(isFirstLook && {
              attachments: withoutTakenFiles(thread.attachments, stored),
            }),
          }
          return thread.isInterrupted
            ? withInterruptedQuestion(renewed, Boolean(conversation.active_turn))
            : renewed
        })
        settleDraft(key)
        const row = parseConversationSummary(conversation)
        if (row) list.put(row)
        if (isActive(key)) project.selectChatProjectTarget(threadOf(key).projectTarget)
      },
      read: async (signal) => {
        const { conversationId, messages, projectTarget } = threadOf(key)
        if (conversationId) return client.getChatConversation(conversationId, signal)
        const question = messages.findLast((message) => message.kind === 'sent')
        if (question?.kind !== 'sent' || question.isAccepted) return null
        return findBegunChat(client, question, projectTarget, isKnown, signal)
      },
      ended() {
        if (threadOf(key).conversationId) return
        // Whoever has stopped a new chat at once may find it on the deployment all the same.
        void list.refreshChatConversations()
        // It may have been refused because its project is gone.
        void project.refreshChatProjects()
      },
      takenLate(question) {
        takeFromDraft(drafts, draftKeyOf(threadOf(key)), { key: question.id, text: question.text })
        threads.updateThread(key, (thread) =>
          thread.messages.includes(question)
            ? { ...thread, messages: thread.messages.filter((each) => each !== question) }
            : thread,
        )
        void list.refreshChatConversations()
      },
      gone: () => loseConversation(key),
      listener: {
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
          if (conversationId) events.dispatchChatActivity({ conversationId, activity })
        },
        // What a schedule or a workflow has asked, nobody waits for.
        shouldNotifyOnSuccess() {
          const question = threadOf(key).messages.findLast(({ role }) => role === 'user')
          return question?.kind !== 'stored' || question.origin === null
        },
      },
    }
  }

  /** Whoever stops an agent and goes elsewhere at once has stopped it all the same. */
  const followed = new WeakSet<Connection>()
  function finishBeforeLeaving(current: Connection) {
    if (followed.has(current)) return
    followed.add(current)
    current.beforeLeaving(async () => {
      const stopsSent = (signal: AbortSignal) =>
        Promise.all([...followers.values()].map(({ follower }) => follower.stopSent(signal)))
      await withTimeLimit(current.clock, LEAVE_LIMIT_MS, stopsSent).catch(() => undefined)
    })
  }

  function of(key: ChatThreadKey): TurnFollower | null {
    const current = connection()
    if (!current) return null
    finishBeforeLeaving(current)
    const known = followers.get(key)
    if (known?.connection === current) return known.follower
    const host = { nextFrame, ...display, ...current, port: portOf(key, current) }
    const follower = createTurnFollower(host)
    followers.set(key, { connection: current, follower })
    return follower
  }

  return {
    of,
    settleDraft,
    isDoubtful: (key) =>
      sentFrom(drafts.store.getState().texts, draftKeyOf(threadOf(key))).some((each) =>
        seeking.has(each.key),
      ),
    receive(conversation) {
      const key = threads.keyOf(conversation.id)
      of(key)?.receive(conversation)
      return threadOf(key)
    },
    loseConversation,
    drop(key) {
      followers.get(key)?.follower.drop()
      followers.delete(key)
    },
  }
}
