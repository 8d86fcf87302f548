import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'

/** A chip of a composer: a file on its way to the deployment, or something to send with the message. */
export interface ComposerAttachment {
  /** Unique within one composer. */
  id: string
  filename: string
  status: 'uploading' | 'ready' | 'failed'
  /** Kept for another try. */
  file?: File
  error?: string
  /** The same for every try, so that the deployment stores the file once. */
  idempotencyKey?: string
  progressPercent?: number
  /** The uploaded file as it travels with the message. */
  backendAttachment?: ChatAttachment
  /** Text that joins the message in place of a file. */
  promptContent?: string
  icon?: 'workflow'
}
