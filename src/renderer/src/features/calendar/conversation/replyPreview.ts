import { messageText, type Transcript } from '@renderer/features/transcript'

/** The beginning of the calendar's answer, for people who don't see the conversation. */
export function replyPreview(messages: Transcript, lastBefore: string | null): string {
  const last = messages.at(-1)
  if (last?.role !== 'assistant' || last.id === lastBefore) return ''
  return messages.some(({ role }) => role === 'user') ? plainText(messageText(last)) : ''
}

/** Markdown as one would read it aloud. */
export const plainText = (markdown: string): string =>
  markdown
    .replace(/```[\s\S]*?(```|$)/g, ' ')
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/^[^\S\n]{0,3}(#{1,6}\s+|>[^\S\n]?|[-*+]\s+|\d+\.\s+)/gm, '')
    .replace(/\*\*|__|~~|[*_`]/g, '')
    .replace(/\|/g, ' ')
    .replace(/[ \t]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
