/*
 * Takes what people write, puts it in the queue of a thread and turns the queue into turns. When
 * the thread is not streaming, the waiting messages are joined into one question that the thread's
 * follower follows; while an answer streams they wait, or are steered into the running turn. A
 * steered message stays in the queue with a mark until its outcome is known, which keeps it from
 * being sent a second time as a question. A store subscription sends what waits once a thread
 * rests. Regenerating and editing skip the queue and begin a turn directly.
 */
import type { StoreApi } from 'zustand/vanilla'
import { formatChatUiError } from '@renderer/services/chatStream/chatFailure'
import { isSteerMissedTurn, UNCONFIRMED } from '@renderer/services/chatStream'
import type { Drafts } from '@renderer/services/drafts/createDrafts'
import { returnedKey, returnedTexts } from '@renderer/services/drafts/sentMessages'
import type { Connection } from '@renderer/services/session/connection'
import type { WorkspaceStatus } from '@renderer/services/workspace/workspaceStatus'
import type { ReasoningEffortController } from '../reasoningEffort'
import { deliverSteer } from '../turns/deliverSteer'
import { askedTurn, editedTurn, regeneratedTurn, type TurnStart } from '../turns/turnStarts'
import type { ChatThreadState, ChatTurnActions, OutgoingMessage } from './chatSessionTypes'
import {
  createChatThread,
  projectIdOf,
  type ChatThread,
  type ChatThreadKey,
  type QueuedMessage,
} from './chatThread'
import { EMPTY_COMPOSER, joinMessages, queuedMessage, withLostQuestion } from './outgoingMessages'
import { draftKeyOf, isIn } from './threadDrafts'
import { filesOf } from './unacceptedMessages'
import type { ThreadActivation } from './threadActivation'
import type { ThreadTurns } from './threadTurns'

interface TurnActionPorts {
  /**
   * A function, because the connection changes with the session; it is asked anew for each action.
   */
  connection(): Connection | null
  drafts: Drafts
  status: WorkspaceStatus
  reasoning: Pick<ReasoningEffortController, 'effortFor'>
  threads: ThreadActivation
  turns: ThreadTurns
}

/** What a turn takes from the message that starts it, besides the queue. */
type TurnOptions = Pick<
  OutgoingMessage,
  'approveMode' | 'reasoningEffort' | 'idempotencyKey' | 'title' | 'companyWideSearch'
>

interface SteeringInterrupted {
  /** Finds out what has become of the messages that were on their way to a turn when the window left. */
  resumeSteering(): void
}

/** What people send to the agents of the main chat, and how they take part in the answers. */
export function createTurnActions(
  store: StoreApi<ChatThreadState>,
  { connection, drafts, status, reasoning, threads, turns }: TurnActionPorts,
): ChatTurnActions & SteeringInterrupted {
  const threadOf = (key: ChatThreadKey) =>
    store.getState().chatThreads.get(key) ?? createChatThread({ key })

  // The update gets the queue as it is at that moment, not as the caller read it earlier. Other
  // fields change in the same step, so subscribers never see the new queue with the old error or
  // composer.
  const updateQueue = (
    key: ChatThreadKey,
    update: (queue: readonly QueuedMessage[]) => readonly QueuedMessage[],
    change: Partial<ChatThread> = {},
  ) =>
    threads.updateThread(key, (thread) => ({
      ...thread,
      ...change,
      queuedMessages: update(thread.queuedMessages),
    }))

  function signedIn(purpose: string): Connection | null {
    const current = connection()
    if (!current) status.showError(`Log in before ${purpose}.`)
    return current
  }

  /** Nobody answers in a chat that is gone: what waits there goes to a new one, which comes on screen. */
  function answeredThread(key: ChatThreadKey): ChatThreadKey {
    // The queue has to be read before it is emptied, because the new thread starts with these
    // messages. Emptying the old one keeps them from waiting in two threads.
    const { approveMode, companyWideSearch, isGone, projectTarget, queuedMessages } = threadOf(key)
    if (!isGone) return key
    updateQueue(key, () => [])
    const carried = { approveMode, companyWideSearch, queuedMessages }
    return threads.beginThread(projectTarget ?? undefined, carried).key
  }

  /** Sends the whole queue as one message. */
  function sendQueue(askedKey: ChatThreadKey, options: TurnOptions = {}) {
    // From here on the key may be that of a new thread, so everything below has to use it and not
    // the one that was asked for.
    const key = answeredThread(askedKey)
    const current = connection()
    const { conversationId, queuedMessages, ...thread } = threadOf(key)
    // Steered messages are on their way to a turn already. If nothing else waits, nothing is
    // changed or sent.
    const waiting = queuedMessages.filter(({ isSteering }) => !isSteering)
    if (!current || waiting.length === 0) return
    status.clearError()
    const { message, attachments, isKeptBySender, delivery } = joinMessages(waiting)
    const approveMode = options.approveMode ?? thread.approveMode
    const isNew = conversationId === null
    // The search choice of a message counts only when it begins a conversation. An existing one
    // keeps the value of its thread.
    const chosenSearch = isNew ? options.companyWideSearch : undefined
    const companyWideSearch = chosenSearch ?? thread.companyWideSearch
    // Only the messages joined above leave the queue; steered ones stay. They leave before the
    // turn begins, so a queued check of the same thread finds nothing left to send.
    updateQueue(key, (queue) => queue.filter((each) => !waiting.includes(each)), {
      approveMode,
      companyWideSearch,
      localFolderSetupId: null,
      localFolderTitle: null,
    })
    // Without a key in the options, a single message 'a' that was never steered goes out under its
    // own id 'a'. Two joined messages, or one that was steered before, go out without a key.
    const request = {
      message,
      attachments,
      conversationId,
      // A turn that has not taken a message has its name all the same.
      idempotencyKey:
        options.idempotencyKey ??
        (waiting.length === 1 && !waiting[0]?.steeredTurnId ? waiting[0]?.id : undefined),
      ...(isNew && {
        title: options.title ?? undefined,
        projectId: projectIdOf(thread.projectTarget),
        approveMode,
        companyWideSearch,
      }),
    }
    const question = askedTurn(current, request, {
      ...delivery,
      isKeptBySender,
      // The effort is looked up only if the options name none, and that lookup is awaited while
      // the turn is being prepared.
      prepare: async (signal) => ({
        reasoningEffort:
          options.reasoningEffort ?? (await reasoning.effortFor(conversationId, signal)),
      }),
      onLost(lost, isBusy) {
        threads.updateThread(key, (thread) => withLostQuestion(thread, lost, isBusy, delivery))
        // The error is read after the update above, since that update decides whether the outcome
        // counts as unconfirmed.
        if (threadOf(key).error === UNCONFIRMED) turns.settleDraft(key)
      },
    })
    void turns.of(key)?.follow(question)
  }

  /** Messages that wait go out as soon as their thread rests; after a stop or a failure people decide. */
  function sendWaiting() {
    // The microtask lets the store finish its update first, and the second check is needed because
    // the thread may have changed by then. Two updates in a row can schedule two sends for one
    // thread: the first empties the queue, and the second finds it empty and does nothing.
    for (const { key } of [...store.getState().chatThreads.values()].filter(isReadyForQueue))
      queueMicrotask(() => {
        if (isReadyForQueue(threadOf(key))) sendQueue(key)
      })
  }
  store.subscribe(({ chatThreads }, before) => {
    // This compares the map by identity, so a change to a thread has to replace the map to be
    // noticed here.
    if (chatThreads !== before.chatThreads) sendWaiting()
  })

  // Delivers one marked message to its turn. On success the message leaves the queue; otherwise it
  // loses its mark and waits like any other.
  async function steer(key: ChatThreadKey, { id, delivery, ...message }: QueuedMessage) {
    const current = connection()
    const signal = current?.session.signal
    // Clearing the mark is itself a store change, so a message that missed its turn goes out as a
    // question as soon as its thread rests. Null leaves the thread's error as it is. After the
    // session has ended nothing is written.
    const settle = (error: string | null) => {
      if (signal?.aborted) return
      updateQueue(
        key,
        (queue) => queue.map((each) => (each.id === id ? { ...each, isSteering: false } : each)),
        error === null ? {} : { error },
      )
    }
    const turn = turns.of(key)
    const { conversationId } = threadOf(key)
    const { steeredTurnId: turnId } = message
    if (!current || !turn || !conversationId || !turnId) return settle(null)
    const steering = { ...message, key: id }
    try {
      // The follower can steer only the turn it is on. For another turn, as after a window has
      // come back, the message is delivered by the ids of conversation and turn.
      const isFollowed = turn.current()?.turnId === turnId
      const meta = await (isFollowed
        ? turn.steer(steering)
        : deliverSteer(current, { conversationId, turnId }, steering))
      if (signal?.aborted) return
      updateQueue(key, (queue) => queue.filter((each) => each.id !== id))
      delivery?.onAccepted?.(meta)
      // The deployment has made a turn of its own of it, or tells by now what has come of it.
      if (meta.disposition === 'turn' || turn.current()?.turnId !== turnId) await turn.refresh()
    } catch (failure) {
      // A turn that was over too early is no error to show. A refresh that fails also ends up
      // here, but the message has left the queue by then, so only the error can change.
      settle(isSteerMissedTurn(failure) ? null : formatChatUiError(failure))
    }
  }

  function steerQueuedMessage(key: ChatThreadKey, id: string): boolean {
    const { canSteer, queuedMessages } = threadOf(key)
    const message = queuedMessages.find((each) => each.id === id)
    // A message that carries the mark already is refused, so a second click does not deliver it
    // twice.
    if (!canSteer || !message || message.isSteering) return false
    // The turn is remembered with the message, so that delivery can be resumed for the same turn
    // later. If there is none, the message just goes back to waiting.
    const steeredTurnId = turns.of(key)?.current()?.turnId
    const steering = { ...message, isSteering: true, steeredTurnId }
    updateQueue(key, (queue) => queue.map((each) => (each === message ? steering : each)), {
      error: null,
    })
    status.clearError()
    void steer(key, steering)
    return true
  }

  /** Begins what replaces the end of the thread on screen. */
  function begin(
    purpose: string,
    make: (current: Connection, thread: ChatThread, conversationId: string) => TurnStart | null,
  ): boolean {
    const current = signedIn(purpose)
    const { activeChatKey: key } = store.getState()
    const thread = key ? threadOf(key) : null
    // Replacing the end of a chat needs an existing conversation and no running answer.
    if (!current || !thread?.conversationId || thread.status === 'streaming') return false
    const start = make(current, thread, thread.conversationId)
    if (!start) return false
    status.clearError()
    void turns.of(thread.key)?.follow(start)
    return true
  }

  return {
    steerQueuedMessage,

    resumeSteering() {
      // The mark and the turn id kept with each message are enough to take up its delivery again.
      for (const { key, queuedMessages } of store.getState().chatThreads.values())
        for (const message of queuedMessages) if (message.isSteering) void steer(key, message)
    },

    // True means that the message was taken into the queue, not that it has arrived. Blank text is
    // refused before the login check, so it shows no error.
    submitChat({ text, attachments, delivery, isFromComposer, steers, ...message }) {
      if (!text.trim() || !signedIn('sending a message')) return false
      const key = message.key ?? threads.activeKey()
      const thread = threadOf(key)
      // The status is kept from before the queue changes and later decides between waiting and
      // sending at once.
      const { pendingTitle, queuedMessages, status: before } = thread
      const isNew = thread.conversationId === null
      // What goes out together with others has another name.
      const isAlone = before !== 'streaming' && queuedMessages.length === 0
      const returned = isAlone
        ? returnedKey(
            drafts,
            draftKeyOf(thread),
            { text, ...filesOf(attachments) },
            isNew,
            isIn(thread),
          )
        : undefined
      const isUnread =
        !isNew && !thread.isRead && returnedTexts(drafts, draftKeyOf(thread), []).length > 0
      // Returning before the queue is touched leaves the text in the composer. Text recognised as
      // a returned message passes, since it goes out under its earlier key.
      if (isFromComposer && !returned && (isUnread || turns.isDoubtful(key, text))) {
        // A part of it was sent before, and it is soon known whether that has arrived.
        threads.updateThread(key, (now) => ({ ...now, error: UNCONFIRMED }))
        return false
      }
      const queued = queuedMessage({ text, attachments, delivery }, returned)
      // A gone thread keeps its error, because the message moves on to a new thread when it is
      // sent.
      updateQueue(key, (queue) => [...queue, queued], {
        approveMode: message.approveMode ?? thread.approveMode,
        error: thread.isGone ? thread.error : null,
        ...(isFromComposer && EMPTY_COMPOSER),
      })
      // Should it come back once more, its outcome is another one.
      if (returned) turns.settleDraft(key)
      status.clearError()
      if (before === 'streaming') {
        // If steering is refused, the message simply stays in the queue until the thread rests.
        if (steers) steerQueuedMessage(key, queued.id)
      } else sendQueue(key, { ...message, title: message.title ?? pendingTitle })
      return true
    },

    removeQueuedMessage(key, id) {
      // With an unknown id nothing is found, the filter keeps every message and nobody is told of
      // a rejection.
      const removed = threadOf(key).queuedMessages.find((each) => each.id === id)
      updateQueue(key, (queue) => queue.filter((each) => each !== removed))
      removed?.delivery?.onRejected?.(new Error('The queued notification follow-up was removed.'))
    },

    sendQueuedMessages(key) {
      // Unlike the automatic sending, this also works after a stop or a failure; only a streaming
      // thread is refused.
      if (signedIn('sending a message') && threadOf(key).status !== 'streaming') sendQueue(key)
    },

    async stopChatGeneration() {
      const { activeChatKey } = store.getState()
      status.clearError()
      if (activeChatKey) await turns.of(activeChatKey)?.stop()
    },

    regenerateAssistantMessage: (id) =>
      begin('regenerating a message', (current, { messages }, conversationId) =>
        regeneratedTurn(current, conversationId, messages, id),
      ),

    editUserMessage: (id, text) =>
      begin('editing a message', (current, { messages }, conversationId) =>
        editedTurn(current, conversationId, messages, id, text.trim()),
      ),
  }
}

/**
 * One steered message holds back the whole queue: with 'a' on its way and 'b' waiting, 'b' stays
 * until the outcome of 'a' is known, even if the thread is idle.
 */
const isReadyForQueue = ({ queuedMessages, status }: ChatThread): boolean =>
  queuedMessages.length > 0 &&
  (status === 'idle' || status === 'done-unread') &&
  !queuedMessages.some(({ isSteering }) => isSteering)
