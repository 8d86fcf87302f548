/*
 * Prepares the three ways a turn can begin: a new question, an edit of the latest one, and joining
 * a turn that already runs. Each function reads the store and returns a `TurnStart`, without
 * writing or sending anything itself. The turn follower shows its `messages`, calls `stream`, and
 * on failure passes the messages shown by then to `onFailure`. The pending id links these steps,
 * since the live answer is found and replaced by it.
 */
import {
  type ChatMessage,
  findAnchorMessage,
  initialLiveTurnMessage,
  isPersistedServerMessageId,
  projectActiveTurnWait,
  replacePendingMessage,
  sceneForConversation,
} from '@renderer/features/transcript'
import { formatChatUiError, isRecoverableDelegationFailure } from '@renderer/services/chatFailure'
import { ChatTransportError } from '@renderer/services/chatStream'
import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import type { ActiveChatTurn, ChatConversation } from '@renderer/services/loomwell/chatConversation'
import type { ScopedChatCore } from './scopedChatTypes'
import type { TurnFailure, TurnStart } from './turnFollower'

type Messages = readonly ChatMessage[]

const SCOPED_CHAT_SCENE = 'portfolio'

const newTurn = (pendingId: string, startedAtMs: number): TurnStart['turn'] => ({
  pendingId,
  scene: SCOPED_CHAT_SCENE,
  startedAtMs,
})

/** A new question, below all others. */
export function askedTurn(
  { clock, path, store, streams }: ScopedChatCore,
  message: string,
  files: readonly ChatAttachment[],
): TurnStart {
  const { conversationId, messages } = store.getState()
  // One reading of the clock names both messages: at 1000 they are `local-1000` and
  // `pending-1000`.
  const now = clock.now()
  const turn = newTurn(`pending-${now}`, now)
  // No files means undefined, not an empty list, both in the message and in the request.
  const attachments = files.length > 0 ? [...files] : undefined
  const question: ChatMessage = { id: `local-${now}`, role: 'user', text: message, attachments }
  return {
    turn,
    messages: [...messages, question, initialLiveTurnMessage(turn)],
    stream: (callbacks, signal) => {
      // `conversationId` is null as long as the chat has none. The path goes along in either case.
      const request = { message, conversationId, scopedLoomwellPath: path, attachments }
      return streams.streamChatMessage(request, callbacks, signal)
    },
    onFailure: (failure, shown) => failedQuestion(failure, shown, turn.pendingId, clock.now()),
  }
}

/** A turn that waits, or whose connection was lost, may go on without this window. */
function failedQuestion(
  failure: unknown,
  messages: Messages,
  pendingId: string,
  nowMs: number,
): TurnFailure {
  const pending = messages.find(({ id }) => id === pendingId)
  // No `messages` in the change, so the waiting message stays as it is while the conversation is
  // read again.
  if (pending?.state === 'waiting') return { change: { error: null }, mayGoOn: true }
  if (isRecoverableDelegationFailure(failure)) {
    // Only the pending message goes; the question stays in the transcript. If there was no pending
    // message, nothing is filtered out.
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
  // The error text takes the place of the pending message. A transport error that carries a turn
  // id shows that a turn exists, so only then is the conversation read again.
  return {
    change: { error, messages: replacePendingMessage(messages, pendingId, bubble) },
    mayGoOn: failure instanceof ChatTransportError && failure.turnId !== null,
  }
}

/** The latest question in other words; its new answer takes the place of the old one. Null when it is none. */
export function editedTurn(
  { clock, store, streams }: ScopedChatCore,
  messageId: string,
  message: string,
): TurnStart | null {
  const { conversationId, messages } = store.getState()
  const question = findAnchorMessage(messages, 'user', { requirePersistedId: true })
  // Only the question found above can be edited, and only in a conversation that has an id,
  // because `streamEditTurn` needs both ids.
  if (!conversationId || question?.id !== messageId) return null
  if (question.text.trim() === message) return null

  const now = clock.now()
  const answer = storedAnswer(messages, question)
  // Reusing the id of the stored answer lets the live answer take its place. Without a stored
  // answer the pending message gets an id of its own.
  const turn = newTurn(answer?.id ?? `pending-edit-${now}`, now)
  const pending = initialLiveTurnMessage(turn)
  const edited = { ...question, text: message }
  return {
    turn,
    messages: messages.flatMap((each) => {
      if (each === question) return answer ? edited : [edited, pending]
      return each === answer ? pending : each
    }),
    stream: (callbacks, signal) =>
      streams.streamEditTurn(conversationId, messageId, message, callbacks, signal),
    // Undoes the edit in the messages shown by now: the old question and the old answer return,
    // and a pending message that replaced no answer disappears. The conversation is then read
    // again, whatever the failure was.
    onFailure: (failure, shown) => ({
      change: {
        messages: shown.flatMap((each) => {
          if (each.id === messageId) return question
          return each.id === turn.pendingId ? (answer ?? []) : each
        }),
        error: isRecoverableDelegationFailure(failure) ? null : formatChatUiError(failure),
      },
      mayGoOn: true,
    }),
  }
}

function storedAnswer(messages: Messages, question: ChatMessage): ChatMessage | undefined {
  // Takes the first assistant message after the question. If that one has no persisted id, such as
  // an error bubble, the search does not go on and there is no stored answer.
  const answer = messages.slice(messages.indexOf(question)).find(({ role }) => role === 'assistant')
  return answer && isPersistedServerMessageId(answer.id) ? answer : undefined
}

/** A turn that runs on the deployment already. */
export function attachedTurn(
  { clock, store, streams }: ScopedChatCore,
  conversation: ChatConversation,
  activeTurn: ActiveChatTurn,
): TurnStart {
  const { presentation_id, status, turn_id: turnId } = activeTurn
  const presentation = conversation.turn_presentations?.find(
    (each) => each.presentation_id === presentation_id,
  )
  // A missing or unreadable start time parses to NaN, which is falsy, so the current time is used
  // instead.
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
  // The pending id comes from the turn id, so joining turn `t7` again would give
  // `pending-attach-t7` a second time. The earlier message is removed first to keep ids unique.
  const others = store.getState().messages.filter(({ id }) => id !== turn.pendingId)
  return {
    turn,
    messages: [...others, pending],
    stream: (callbacks, signal) =>
      streams.attachChatConversation(conversation.id, activeTurn, callbacks, signal),
    onFailure: (failure, shown) => failedAttachment(failure, shown, turn.pendingId, status),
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
  // Keeps a message that already waits, and turns it into a waiting one if the turn was awaiting
  // approval when it was joined. In other cases the empty list removes it from the transcript.
  const waiting = (pending: ChatMessage) => {
    if (pending.state === 'waiting') return pending
    return status === 'awaiting_approval' ? projectActiveTurnWait(pending, status) : []
  }
  const left = messages.flatMap((each) => (each.id === pendingId ? waiting(each) : each))
  // Whoever followed it again at once would only fail again.
  return { change: { messages: left }, mayGoOn: false }
}
