import { uniqueId } from '@shared/ids/uniqueId'
import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import type { ComposerAttachment, SentMessage } from '@renderer/features/transcript'
import type { OutgoingMessage } from './chatSessionTypes'
import type { ChatThread, MessageDelivery, QueuedMessage } from './chatThread'

export const queuedMessage = (
  message: Pick<OutgoingMessage, 'text' | 'attachments' | 'delivery'>,
): QueuedMessage => ({
  id: uniqueId(),
  text: message.text.trim(),
  attachments: message.attachments ?? [],
  isSteering: false,
  delivery: message.delivery,
})

/** Several messages that go out as one. */
export const joinMessages = (messages: readonly QueuedMessage[]) => ({
  message: messages.map(({ text }) => text).join('\n\n'),
  attachments: messages.flatMap(({ attachments }) => attachments),
  delivery: joinDeliveries(messages.flatMap(({ delivery }) => delivery ?? [])),
})

/** Tells each of them one outcome, whatever comes after it. */
function joinDeliveries(deliveries: readonly MessageDelivery[]): Required<MessageDelivery> {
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
  const left = messages.filter(
    (message) => message !== messages[place] && !(message === reason && message?.kind === 'live'),
  )
  if (isBusy)
    return {
      ...thread,
      messages: left,
      queuedMessages: [queuedMessage({ ...question, delivery }), ...queuedMessages],
    }
  if (draft.trim() || attachments.length > 0) return thread
  return {
    ...thread,
    messages: left,
    draft: question.text,
    attachments: question.attachments?.map(chipOf) ?? [],
  }
}

const chipOf = (file: ChatAttachment): ComposerAttachment => ({
  id: uniqueId(),
  filename: file.filename,
  status: 'ready',
  backendAttachment: file,
})
