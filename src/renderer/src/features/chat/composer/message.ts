import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import { readyAttachments, type AttachmentList } from './attachments/reduceAttachments'

/** What goes out of a composer: prompts that hang on the message as chips become a part of its text. */
export const composedMessage = (
  draft: string,
  chips: AttachmentList,
): { prompt: string; attachments: ChatAttachment[] } => ({
  prompt: [draft.trim(), ...chips.flatMap(({ promptContent }) => promptContent ?? [])].join('\n\n'),
  attachments: readyAttachments(chips),
})

/** Appends dictated text to the draft. */
export function appendWithSpace(draft: string, text: string): string {
  const added = text.trim()
  if (!added) return draft
  const before = draft.trimEnd()
  return before ? `${before} ${added}` : added
}

/** Why a message has to wait; null when it can go. */
export function attachmentObstacle(chips: AttachmentList): string | null {
  const failed = chips.filter(({ status }) => status === 'failed')
  if (failed.some(({ file }) => file)) return 'Retry or remove the attachment that failed'
  if (failed.length > 0) return 'Remove the attachment that failed'
  if (chips.some(({ status }) => status === 'uploading')) return 'Attachments are still uploading'
  return null
}
