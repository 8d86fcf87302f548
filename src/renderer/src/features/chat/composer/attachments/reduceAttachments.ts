import type { ComposerAttachment } from '@renderer/features/transcript'
import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'

export type AttachmentList = readonly ComposerAttachment[]

/** What happens to one attachment while it is on its way to the deployment. */
export type AttachmentEvent = { id: string } & (
  | { type: 'started' }
  | { type: 'progressed'; bytesSent: number; totalBytes: number }
  | { type: 'uploaded'; attachment: ChatAttachment }
  /** There is no connection. It is tried again by itself. */
  | { type: 'away' }
  | { type: 'failed'; error: string }
  /** No other try can help. */
  | { type: 'refused'; error: string }
)

const percentage = (sent: number, total: number) =>
  total > 0 ? Math.min(100, Math.round((sent / total) * 100)) : 0

function changed(chip: ComposerAttachment, event: AttachmentEvent): ComposerAttachment {
  const {
    file,
    error: _error,
    isAway: _isAway,
    progressPercent: _percent,
    backendAttachment: _sent,
    ...others
  } = chip
  if (event.type === 'refused') return { ...others, status: 'failed', error: event.error }
  const rest = { ...others, file }
  if (event.type === 'started') return { ...rest, status: 'uploading' }
  if (event.type === 'away') return { ...rest, status: 'uploading', isAway: true }
  if (event.type === 'failed') return { ...rest, status: 'failed', error: event.error }
  if (event.type === 'uploaded')
    return { ...rest, status: 'ready', backendAttachment: event.attachment }
  const progressPercent = percentage(event.bytesSent, event.totalBytes)
  const isNews = chip.status === 'uploading' && chip.progressPercent !== progressPercent
  return isNews ? { ...rest, progressPercent } : chip
}

/** The same list when the event changes nothing: its attachment may have been removed. */
export function reduceAttachments(list: AttachmentList, event: AttachmentEvent): AttachmentList {
  const chip = list.find(({ id }) => id === event.id)
  const after = chip && changed(chip, event)
  return after === chip ? list : list.flatMap((each) => (each === chip ? (after ?? []) : each))
}

/** What goes out with the message. */
export const readyAttachments = (list: AttachmentList): ChatAttachment[] =>
  list.flatMap(({ status, backendAttachment }) =>
    status === 'ready' && backendAttachment ? backendAttachment : [],
  )
