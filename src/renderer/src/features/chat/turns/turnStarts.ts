import { uniqueId } from '@shared/ids/uniqueId'
import type { Clock } from '@shared/time/clock'
import {
  createLiveTurnState,
  latestAnswer,
  latestQuestion,
  type LiveAnswer,
  type LiveTurnState,
  replaceMessage,
  sceneForConversation,
  sceneForPrompt,
  type SentMessage,
  type Transcript,
  waitOfStatus,
} from '@renderer/features/transcript'
import type {
  ChatStreamCallbacks,
  ChatStreamEventMeta,
  ChatStreams,
  ChatTurnRequest,
} from '@renderer/services/chatStream'
import type { ActiveChatTurn, ChatConversation } from '@renderer/services/loomwell/chatConversation'

/** What one kind of turn does differently from the others. */
export interface TurnStart {
  /** Null until the deployment has made the conversation. */
  conversationId: string | null
  initial: LiveTurnState
  /** What a person asks, unless it stands in the transcript. */
  question?: SentMessage
  /** What stays on screen of an attempt before. */
  error?: string
  /** The transcript with the answer in its place. A turn that runs already comes with its conversation. */
  begin: ((shown: Transcript, answer: LiveAnswer) => Transcript) | ChatConversation
  stream(callbacks: ChatStreamCallbacks, signal: AbortSignal): Promise<ChatConversation>
  /** The transcript without the turn, which the deployment has refused. A question stays, with the reason. */
  undo?(shown: Transcript): Transcript
  /** Whether another attempt is due once the conversation has been read again. */
  retry?(failure: unknown): ((renewed: Transcript) => TurnStart | null) | null
  /** The deployment has taken the turn up. Comes again after a reconnection. */
  onAccepted?(turn: Pick<ChatStreamEventMeta, 'turnId'>): void
  /** The turn ended without that, for whatever reason. */
  onRejected?(failure: unknown): void
  /** The question never arrived; `isBusy` when another turn stands in its way. */
  onLost?(question: SentMessage, isBusy: boolean): void
}

export interface StartPorts {
  clock: Pick<Clock, 'now'>
  chatStreams: Pick<
    ChatStreams,
    'streamChatMessage' | 'streamEditTurn' | 'streamRegenerateTurn' | 'attachChatConversation'
  >
}

const newTurn = (answerId: string, prompt: string, startedAtMs: number): LiveTurnState =>
  createLiveTurnState({ answerId, scene: sceneForPrompt(prompt), startedAtMs })

interface QuestionOptions extends Pick<TurnStart, 'onAccepted' | 'onRejected' | 'onLost'> {
  isKeptBySender?: boolean
  /** What has to be known before the question is sent. */
  prepare?(signal: AbortSignal): Promise<Partial<ChatTurnRequest>>
}

/** A new question, below all others. */
export function askedTurn(
  { clock, chatStreams }: StartPorts,
  request: ChatTurnRequest,
  { isKeptBySender, prepare, ...outcome }: QuestionOptions = {},
): TurnStart {
  const {
    attachments,
    conversationId = null,
    idempotencyKey = uniqueId(),
    message,
    title,
  } = request
  const now = clock.now()
  const question: SentMessage = {
    kind: 'sent',
    id: idempotencyKey,
    role: 'user',
    text: message,
    attachments: attachments?.length ? attachments : undefined,
    title,
    sentAtMs: now,
    isFirst: conversationId === null,
    isAccepted: false,
    isKeptBySender,
  }
  return {
    conversationId,
    initial: newTurn(uniqueId(), message, now),
    question,
    begin: (shown, answer) => [...shown, question, answer],
    stream: async (told, signal) =>
      chatStreams.streamChatMessage(
        { ...request, idempotencyKey, ...(await prepare?.(signal)) },
        told,
        signal,
      ),
    ...outcome,
  }
}

/** A turn that runs on the deployment already. */
export function attachedTurn(
  { clock, chatStreams }: StartPorts,
  conversation: ChatConversation,
  activeTurn: ActiveChatTurn,
  shown: Transcript,
): TurnStart {
  const { presentation_id, status, turn_id: turnId } = activeTurn
  const presentation = conversation.turn_presentations?.find(
    (each) => each.presentation_id === presentation_id,
  )
  const answer = shown.find((message) => message.kind === 'live' && message.turnId === turnId)
  return {
    conversationId: conversation.id,
    initial: createLiveTurnState({
      answerId: answer?.id ?? uniqueId(),
      scene: sceneForConversation(conversation),
      startedAtMs: Date.parse(presentation?.started_at ?? '') || clock.now(),
      turnId,
      wait: waitOfStatus(status),
    }),
    begin: conversation,
    stream: (told, signal) =>
      chatStreams.attachChatConversation(conversation.id, activeTurn, told, signal),
  }
}

/** The latest answer once more. Null when it is none. */
export function regeneratedTurn(
  ports: StartPorts,
  conversationId: string,
  shown: Transcript,
  answerId: string,
): TurnStart | null {
  const answer = latestAnswer(shown)
  if (answer?.id !== answerId) return null
  const { clock, chatStreams } = ports
  return {
    conversationId,
    initial: newTurn(answerId, latestQuestion(shown)?.text ?? '', clock.now()),
    begin: (messages, live) => replaceMessage(messages, answerId, live),
    stream: (told, signal) =>
      chatStreams.streamRegenerateTurn(conversationId, answerId, told, signal),
    undo: (messages) => replaceMessage(messages, answerId, answer),
    // Whoever produced it again elsewhere has given the answer another id.
    retry: (failure) => (isStaleTarget(failure) ? retryWithNewest : null),
  }

  function retryWithNewest(renewed: Transcript): TurnStart | null {
    const newest = latestAnswer(renewed)?.id
    const again =
      newest && newest !== answerId ? regeneratedTurn(ports, conversationId, renewed, newest) : null
    return again && { ...again, retry: undefined }
  }
}

const isStaleTarget = (failure: unknown): boolean =>
  /\b(turn|message)\s+not\s+found\b/i.test(failure instanceof Error ? failure.message : '')

/** The latest question in other words; its new answer takes the place of the old one. Null when it is none. */
export function editedTurn(
  { clock, chatStreams }: StartPorts,
  conversationId: string,
  shown: Transcript,
  messageId: string,
  text: string,
): TurnStart | null {
  const question = latestQuestion(shown)
  if (question?.id !== messageId || !text) return null
  const next = shown.slice(shown.indexOf(question)).find(({ role }) => role === 'assistant')
  const answer = next?.kind === 'stored' ? next : null
  const initial = newTurn(answer?.id ?? uniqueId(), text, clock.now())
  return {
    conversationId,
    initial,
    begin: (messages, live) =>
      replaceMessage(messages, messageId, { ...question, text }).flatMap((message) => {
        if (message.id === answer?.id) return live
        return message.id === messageId && !answer ? [message, live] : message
      }),
    stream: (told, signal) =>
      chatStreams.streamEditTurn(conversationId, messageId, text, told, signal),
    undo: (messages) =>
      replaceMessage(messages, messageId, question).flatMap((message) =>
        message.id === initial.answerId ? (answer ?? []) : message,
      ),
  }
}
