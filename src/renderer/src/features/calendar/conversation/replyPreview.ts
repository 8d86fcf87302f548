import { spokenText } from '@shared/text/spokenText'
import { messageText, type Transcript } from '@renderer/features/transcript'

/** The beginning of the calendar's answer, for people who don't see the conversation. */
export function replyPreview(messages: Transcript, lastBefore: string | null): string {
  const last = messages.at(-1)
  if (last?.role !== 'assistant' || last.id === lastBefore) return ''
  return messages.some(({ role }) => role === 'user') ? spokenText(messageText(last)) : ''
}
