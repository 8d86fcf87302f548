import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'

/** A chip of a composer: a file on its way to the deployment, or something to send with the message. */
export interface ComposerAttachment {
  /** Of a file also the key of its upload: every try has the same, so that it is stored once. */
  id: string
  filename: string
  status: 'uploading' | 'ready' | 'failed'
  /** Kept for another try; absent where none can help. */
  file?: File
  error?: string
  /** On its way, but there is no connection at the moment. */
  isAway?: boolean
  /** It had not arrived when the program ended, and the file itself is not known any more. */
  isLost?: boolean
  progressPercent?: number
  /** The uploaded file as it travels with the message. */
  backendAttachment?: ChatAttachment
  /** Text that joins the message in place of a file. */
  promptContent?: string
  icon?: 'workflow'
}
