/**
 * Holds an email that waits in a conversation until it is sent or cancelled, with its recipients,
 * Markdown body, signature state and attachments.
 */
export interface EmailDraft {
  id: string
  user_id: string
  conversation_id: string
  provider: 'gmail' | 'outlook'
  status: 'staged' | 'sent' | 'cancelled'
  revision: number
  to: string[]
  cc: string[]
  bcc: string[]
  subject: string
  bodyMarkdown: string
  signatureState: 'ready' | 'unavailable' | 'unsupported'
  signaturePreviewHtml?: string
  attachments: {
    id: string
    filename: string
    sizeBytes: number
    source: 'agent_selected' | 'user'
  }[]
}
