import { latestQuestion, type SentMessage, type Transcript } from '@renderer/features/transcript'

/** What was sent, and the deployment has not taken yet, as far as the chat has to keep it. */
export const unacceptedMessages = (messages: Transcript): SentMessage[] =>
  messages.flatMap((message) =>
    message.kind === 'sent' && !message.isAccepted && !message.isKeptBySender ? message : [],
  )

export const unacceptedText = (messages: Transcript): string =>
  unacceptedMessages(messages)
    .map(({ text }) => text)
    .join('\n\n')

/**
 * A draft from before a restart without the latest question of its conversation: the program ended before
 * it heard that the deployment has it.
 */
export function withoutTaken(draft: string, messages: Transcript): string {
  const taken = latestQuestion(messages)?.text.trim()
  if (!taken) return draft
  if (draft.trim() === taken) return ''
  return draft.startsWith(`${taken}\n\n`) ? draft.slice(taken.length + 2) : draft
}
