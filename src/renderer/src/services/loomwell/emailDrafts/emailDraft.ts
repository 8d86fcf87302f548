import { having, listOf, nullable, number, text, type Checked } from '@shared/json/checks'
import type { JsonRecord } from '@shared/json/records'

const isAttachment = having(
  { id: text, filename: text },
  { sizeBytes: nullable(number), source: nullable(text) },
)
export type EmailAttachment = Checked<typeof isAttachment>

const isSoundDraft = having({
  id: text,
  provider: text,
  status: text,
  to: listOf(text),
  cc: listOf(text),
  bcc: listOf(text),
  subject: text,
  bodyMarkdown: text,
})

/** An e-mail that an agent has prepared, as the deployment keeps it. */
export interface EmailDraft {
  id: string
  /** "gmail", "outlook" or another. */
  provider: string
  /** Only a "staged" one is to be reviewed. */
  status: string
  to: readonly string[]
  cc: readonly string[]
  bcc: readonly string[]
  subject: string
  bodyMarkdown: string
  /** Goes back with every change: the deployment refuses one that was made to another revision. */
  revision: string
  /** "unavailable" and "legacy" have none that Gmail would add, "unsupported" is a provider without any. */
  signatureState: string
  signaturePreviewHtml: string
  /** The whole e-mail, from deployments that keep no edits. */
  renderedPreviewHtml: string
  attachments: readonly EmailAttachment[]
}

/** Null for what is no draft. Older deployments know neither signatures nor attachments. */
export function parseEmailDraft(value: unknown): EmailDraft | null {
  if (!isSoundDraft(value)) return null
  const { id, provider, status, to, cc, bcc, subject, bodyMarkdown } = value
  const others: JsonRecord = { ...value }
  const textAt = (name: string) => String(others[name] ?? '')
  return {
    id,
    provider,
    status,
    to,
    cc,
    bcc,
    subject,
    bodyMarkdown,
    revision: textAt('revision'),
    signatureState: textAt('signatureState'),
    signaturePreviewHtml: textAt('signaturePreviewHtml'),
    renderedPreviewHtml: textAt('renderedPreviewHtml'),
    attachments: Array.isArray(others.attachments) ? others.attachments.filter(isAttachment) : [],
  }
}

/** What people write of an e-mail, as it is sent. */
export interface EmailFields {
  to: readonly string[]
  cc: readonly string[]
  bcc: readonly string[]
  subject: string
  body: string
}

export const fieldsOfDraft = ({ to, cc, bcc, subject, bodyMarkdown }: EmailDraft): EmailFields => ({
  to,
  cc,
  bcc,
  subject,
  body: bodyMarkdown,
})
