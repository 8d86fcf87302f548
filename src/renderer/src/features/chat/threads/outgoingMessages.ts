import { uniqueId } from '@shared/ids/uniqueId'
import type { SentMessage } from '@renderer/features/transcript'
import { UNCONFIRMED } from '@renderer/services/chatStream'
import type { OutgoingMessage } from './chatSessionTypes'
import { chipOf } from './keptFiles'
import type { ChatThread, MessageDelivery, QueuedMessage } from './chatThread'

const REMOVED = 'The queued notification follow-up was removed with its conversation.'

export const queuedMessage = (
  message: Pick<OutgoingMessage, 'text' | 'attachments' | 'delivery'>,
  id = uniqueId(),
): QueuedMessage => ({
  id,
  text: message.text.trim(),
  attachments: message.attachments ?? [],
  isSteering: false,
  delivery: message.delivery,
})

/** Several messages that go out as one. */
export const joinMessages = (messages: readonly QueuedMessage[]) => ({
  message: messages.map(({ text }) => text).join('\n\n'),
  attachments: messages.flatMap(({ attachments }) => attachments),
  isKeptBySender: messages.every(({ delivery }) => delivery?.isKeptBySender),
  delivery: joinDeliveries(messages.flatMap(({ delivery }) => delivery ?? [])),
})

/** Tells each of them one outcome, whatever comes after it. */
function joinDeliveries(
  deliveries: readonly MessageDelivery[],
): Required<Pick<MessageDelivery, 'onAccepted' | 'onRejected'>> {
  let waiting = deliveries
  const settle = (tell: (delivery: MessageDelivery) => void) => {
    const told = waiting
    waiting = []
    told.forEach(tell)
  }
  return {
    onAccepted: (turn) => settle(({ onAccepted }) => onAccepted?.(turn)),
    onRejected: (failure) => settle(({ onRejected }) => onRejected?.(failure)),
  }
}

/** Tells who waits for replies that they go with their conversation. */
export function rejectReplies(queue: readonly QueuedMessage[]) {
  for (const { delivery } of queue) delivery?.onRejected?.(new Error(REMOVED))
}

export const EMPTY_COMPOSER = {
  draft: '',
  attachments: [],
  pendingTitle: null,
  pendingTitleAttachmentId: null,
} satisfies Partial<ChatThread>

/** A question that never arrived is offered once more, unless somebody writes another one meanwhile. */
export function withLostQuestion(
  thread: ChatThread,
  question: SentMessage,
  isBusy: boolean,
  delivery?: MessageDelivery,
): ChatThread {
  const { draft, attachments, messages, queuedMessages } = thread
  const place = messages.findIndex(({ id }) => id === question.id)
  const reason = messages[place + 1]
  const isReason = reason?.kind === 'live' && reason.state === 'failed'
  const left = messages.filter(
    (message) => message !== messages[place] && !(isReason && message === reason),
  )
  if (isBusy)
    return {
      ...thread,
      messages: left,
      queuedMessages: [queuedMessage({ ...question, delivery }, question.id), ...queuedMessages],
    }
  if (question.isKeptBySender) return { ...thread, messages: left }
  if (draft.trim() || attachments.length > 0) return thread
  const chips = question.attachments?.map(chipOf) ?? []
  return {
    ...thread,
    messages: left,
    draft: question.text,
    attachments: chips,
    pendingTitle: question.title ?? null,
    // The file that a title comes from is the first one.
    pendingTitleAttachmentId: (question.title && chips[0]?.id) || null,
  }
}

/**
 * The window went to another deployment before this one had taken a question, and the deployment does not
 * have it: it is offered once more. `isBusy` when another turn stands in its way.
 */
export function withInterruptedQuestion(thread: ChatThread, isBusy: boolean): ChatThread {
  const question = thread.messages.findLast((message) => message.kind === 'sent')
  if (question?.kind !== 'sent' || question.isAccepted) return thread
  if (question.isKeptBySender) {
    const messages = thread.messages.filter((message) => message !== question)
    return { ...thread, messages, status: 'idle', isInterrupted: false }
  }
  // Whoever has stopped it and asked something else does not want it sent by itself.
  if (isBusy && thread.messages.findLast(({ role }) => role === 'user') !== question) return thread
  const change = isBusy ? {} : ({ status: 'error', error: UNCONFIRMED } as const)
  return withLostQuestion({ ...thread, ...change }, question, isBusy)
}
