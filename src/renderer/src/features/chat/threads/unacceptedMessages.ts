import type { SentMessage, Transcript } from '@renderer/features/transcript'
import type { SentText } from '@renderer/services/drafts/sentMessages'
import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import { chipOf, textOfFiles } from './keptFiles'

/** What was sent, and the deployment has not taken yet, as far as the chat has to keep it. */
export const unacceptedMessages = (messages: Transcript): SentMessage[] =>
  messages.flatMap((message) =>
    message.kind === 'sent' && !message.isAccepted && !message.isKeptBySender ? message : [],
  )

interface ChatWithSent {
  /** Null until the deployment has made the conversation. */
  conversationId: string | null
  messages: Transcript
}

/** What is on its way to a running turn. */
export interface SteeringText {
  id: string
  text: string
  attachments: readonly ChatAttachment[]
  steeredTurnId?: string | null
}

/** As they are kept with the message. */
export const filesOf = (attachments: readonly ChatAttachment[] = []) => ({
  files: textOfFiles(attachments.map(chipOf)) || undefined,
})

/** Everything of it that a window has sent, to be found again wherever it comes back. */
export function sentTexts(
  { conversationId, messages }: ChatWithSent,
  steering: readonly SteeringText[],
): SentText[] {
  const sent = unacceptedMessages(messages)
  if (sent.length + steering.length === 0) return []
  const last = messages.findLast(({ kind }) => kind === 'stored')
  const after = conversationId === null ? undefined : (last?.id ?? '')
  return [
    ...sent.map(({ id, text, attachments, sentAtMs, isFirst }) => ({
      key: id,
      text,
      ...filesOf(attachments),
      sentAtMs,
      after: isFirst ? undefined : after,
    })),
    ...steering.map(({ id, text, attachments, steeredTurnId }) => ({
      key: id,
      text,
      ...filesOf(attachments),
      sentAtMs: 0,
      after,
      // With its files it would be another message.
      turnId: (attachments.length === 0 && steeredTurnId) || undefined,
    })),
  ]
}
