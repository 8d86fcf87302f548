/*
 * Sends, edits, steers and stops the turns of one side chat, and attaches to a turn that is
 * already running. Submitting, editing and attaching all end in `follow`, which gets the
 * transcript with a pending message in it, the stream to open, and a function that words the
 * transcript after a failure. The follower holds the current turn, and steering and stopping reach
 * its controls through `current`. Where the outcome lies with the deployment, the host reads the
 * conversation again.
 */
import type { ChatMessage } from '@renderer/chat/chatMessage'
import { projectActiveTurnWait } from '@renderer/chat/liveTurn/approvalWait'
import { initialLiveTurnMessage } from '@renderer/chat/liveTurn/liveTurnState'
import { sceneForConversation } from '@renderer/chat/searchScenes'
import {
  findAnchorMessage,
  isPersistedServerMessageId,
  replacePendingMessage,
} from '@renderer/chat/transcript'
import { until } from '@renderer/lib/until'
import { formatChatUiError, isRecoverableDelegationFailure } from '@renderer/services/chatFailure'
import { ChatTransportError, isSteerMissedTurn } from '@renderer/services/chatStream'
import type { ActiveChatTurn, ChatConversation } from '@renderer/services/loomwell/chatConversation'
import type { ScopedChatSession, ScopedChatSessionSnapshot } from './scopedChatTypes'
import { createTurnFollower, type TurnFailure, type TurnHost } from './turnFollower'

type Messages = readonly ChatMessage[]

const SCOPED_CHAT_SCENE = 'portfolio'
const NOT_STEERABLE = 'The running response is not ready for steering.'
const NOT_SENT = 'Your message could not be sent. Send it again.'

export interface ScopedTurns extends Pick<
  ScopedChatSession,
  'submit' | 'editUserMessage' | 'steer' | 'stop'
> {
  attachToActiveTurn(conversation: ChatConversation, activeTurn: ActiveChatTurn): void
  drop(): void
  leave(): void
}

export function createScopedTurns(host: TurnHost): ScopedTurns {
  const { clock, path, session, store, streams } = host
  const { follow, drop, leave, current } = createTurnFollower(host)

  // A new question or an edit needs a live session, a ready pane and no running stream. Two turns
  // at once would write into the same transcript.
  const takesMessages = ({ isStreaming, status }: ScopedChatSessionSnapshot) =>
    !session.signal.aborted && !isStreaming && status === 'ready'

  const submit: ScopedTurns['submit'] = (text, attachments = []) => {
    const message = text.trim()
    const { conversationId, messages } = store.getState()
    if (!message || !takesMessages(store.getState())) return false
    const now = clock.now()
    // One timestamp names both messages: at 1000 the answer is "pending-1000" and the question
    // "local-1000". The failure handler finds the pending one by that id.
    const turn = {
      pendingId: `pending-${now}`,
      scene: SCOPED_CHAT_SCENE,
      startedAtMs: now,
    } as const
    const files = attachments.length > 0 ? [...attachments] : undefined
    const question: ChatMessage = {
      id: `local-${now}`,
      role: 'user',
      text: message,
      attachments: files,
    }
    void follow({
      turn,
      messages: [...messages, question, initialLiveTurnMessage(turn)],
      stream: (callbacks, signal) => {
        const request = { message, conversationId, scopedLoomwellPath: path, attachments: files }
        return streams.streamChatMessage(request, callbacks, signal)
      },
      // Works on the messages shown at the time of the failure, not on those from when the
      // question was sent.
      onFailure: (failure, shown) => failedQuestion(failure, shown, turn.pendingId, clock.now()),
    })
    // True means that the message was taken, not that it was answered; later failures show in the
    // store.
    return true
  }

  /** Waits until the pane takes messages again. Answers whether it still shows that conversation. */
  async function settledIn(conversationId: string | null): Promise<boolean> {
    // A chat that had no conversation yet cannot be left for another one, so null never counts as
    // elsewhere.
    const isElsewhere = () =>
      conversationId !== null && store.getState().conversationId !== conversationId
    // Moving to another conversation ends the wait too; otherwise a steer could hang on a pane
    // that has moved on.
    await until(store, (now) => isElsewhere() || takesMessages(now))
    // An ended session rejects instead of answering, so callers neither read again nor send.
    session.signal.throwIfAborted()
    return !isElsewhere()
  }

  return {
    drop,
    leave,
    submit,

    editUserMessage(messageId, text) {
      const message = text.trim()
      const { conversationId, messages } = store.getState()
      // Just this one question can be edited, and it needs an id from the server. Any other
      // message id, or a text that is the same after trimming, is refused with false.
      const question = findAnchorMessage(messages, 'user', { requirePersistedId: true })
      if (!message || !conversationId || !takesMessages(store.getState())) return false
      if (question?.id !== messageId || question.text.trim() === message) return false

      const now = clock.now()
      // The pending message takes over the id of the stored answer and so stands in its place.
      // Without a stored answer it gets an id of its own and is put right behind the question.
      const answer = storedAnswer(messages, question)
      const pendingId = answer?.id ?? `pending-edit-${now}`
      const turn = { pendingId, scene: SCOPED_CHAT_SCENE, startedAtMs: now } as const
      const edited = { ...question, text: message }
      const pending = initialLiveTurnMessage(turn)
      void follow({
        turn,
        messages: messages.flatMap((each) => {
          // With a stored answer, [question, answer] becomes [edited, pending]; without one,
          // [question] becomes [edited, pending].
          if (each === question) return answer ? [edited] : [edited, pending]
          return each === answer ? [pending] : [each]
        }),
        stream: (callbacks, signal) =>
          streams.streamEditTurn(conversationId, messageId, message, callbacks, signal),
        onFailure: (failure, shown) => ({
          change: {
            messages: shown.flatMap((each) => {
              // Undoes the edit: the question gets its old text back, and the pending message
              // gives way to the old answer, or to nothing if there was none.
              if (each.id === messageId) return [question]
              return each.id === pendingId ? (answer ?? []) : [each]
            }),
            error: isRecoverableDelegationFailure(failure) ? null : formatChatUiError(failure),
          },
          mayGoOn: true,
        }),
      })
      return true
    },

    attachToActiveTurn(conversation, activeTurn) {
      const { presentation_id, status, turn_id: turnId } = activeTurn
      const presentation = conversation.turn_presentations?.find(
        (each) => each.presentation_id === presentation_id,
      )
      // A missing or unreadable start time parses to NaN, which falls through to the present time.
      const turn = {
        pendingId: `pending-attach-${turnId}`,
        scene: sceneForConversation(conversation),
        startedAtMs: Date.parse(presentation?.started_at ?? '') || clock.now(),
      }
      const pending: ChatMessage = {
        ...projectActiveTurnWait(initialLiveTurnMessage(turn), status),
        turnId,
        turnPresentation: presentation,
      }
      // The id comes from the turn, so attaching to the same turn again replaces its pending
      // message instead of showing two.
      const others = store.getState().messages.filter(({ id }) => id !== turn.pendingId)
      void follow({
        turn,
        messages: [...others, pending],
        stream: (callbacks, signal) =>
          streams.attachChatConversation(conversation.id, activeTurn, callbacks, signal),
        onFailure: (failure, shown) => failedAttachment(failure, shown, turn.pendingId, status),
      })
    },

    async steer(text, attachments = []) {
      const message = text.trim()
      const { canSteer, conversationId } = store.getState()
      // Controls belong to the turn that is followed now, so both they and `canSteer` are needed
      // before anything is sent.
      const controls = current()?.controls
      if (!message || !controls || !canSteer) throw new Error(NOT_STEERABLE)
      try {
        const { disposition } = await controls.steerTurn(message, [...attachments])
        // The deployment has made a turn of its own of it, which nobody follows yet.
        if (disposition === 'turn' && (await settledIn(conversationId))) await host.reread()
      } catch (failure) {
        // Only a turn that had ended before the message arrived gets a second try, as a new
        // question once the pane takes messages. Any other failure goes to the caller unchanged.
        if (!isSteerMissedTurn(failure)) throw failure
        if ((await settledIn(conversationId)) && submit(message, attachments)) return
        // Reached when the pane shows another conversation by now or `submit` refused. The text is
        // not in the transcript, so the caller has to hear of it.
        store.setState({ error: NOT_SENT })
        throw new Error(NOT_SENT)
      }
    },

    async stop() {
      const turn = current()
      if (!turn?.controls) return
      await turn.controls.cancelTurn('Stopped by user')
      // Another turn may have taken over while the cancellation was on its way, and its state must
      // stay untouched.
      if (current() !== turn) return
      store.setState({ canSteer: false })
      // The deployment has stopped it; without its word on what is left, what was written stays.
      if (!(await host.reread()) && current() === turn) leave()
    },
  }
}

/**
 * Looks from the question onwards, so earlier answers do not count. An answer that has only a
 * local id, such as an error bubble, is treated as none.
 */
const storedAnswer = (messages: Messages, question: ChatMessage): ChatMessage | undefined => {
  const answer = messages.slice(messages.indexOf(question)).find(({ role }) => role === 'assistant')
  return answer && isPersistedServerMessageId(answer.id) ? answer : undefined
}

/** A turn that waits, or whose connection was lost, may go on without this window. */
function failedQuestion(
  failure: unknown,
  messages: Messages,
  pendingId: string,
  nowMs: number,
): TurnFailure {
  const pending = messages.find(({ id }) => id === pendingId)
  // Checked before the kind of failure, because a waiting message has to stay in the transcript
  // without an error.
  if (pending?.state === 'waiting') return { change: { error: null }, mayGoOn: true }
  // Takes the pending message away and shows no error; the question itself stays.
  if (isRecoverableDelegationFailure(failure)) {
    const change = { error: null, messages: messages.filter((message) => message !== pending) }
    return { change, mayGoOn: true }
  }
  const error = formatChatUiError(failure)
  const bubble: ChatMessage = {
    id: `error-${nowMs}`,
    role: 'assistant',
    text: error,
    scene: SCOPED_CHAT_SCENE,
  }
  // The error takes the place of the pending message. The turn may go on only if the transport
  // failed after the turn had got an id.
  return {
    change: { error, messages: replacePendingMessage(messages, pendingId, bubble) },
    mayGoOn: failure instanceof ChatTransportError && failure.turnId !== null,
  }
}

function failedAttachment(
  failure: unknown,
  messages: Messages,
  pendingId: string,
  status: string,
): TurnFailure {
  console.warn(
    '[app-side-chat] Reattach to running chat turn failed; showing committed messages only.',
    failure,
  )
  // Answers a list so that `flatMap` can keep or remove the message. A waiting one stays as it is,
  // one that awaits approval is shown as waiting, and any other disappears.
  const waiting = (pending: ChatMessage): ChatMessage[] => {
    if (pending.state === 'waiting') return [pending]
    return status === 'awaiting_approval' ? [projectActiveTurnWait(pending, status)] : []
  }
  return {
    change: {
      messages: messages.flatMap((each) => (each.id === pendingId ? waiting(each) : [each])),
    },
    // Following it again would only fail again.
    mayGoOn: false,
  }
}
