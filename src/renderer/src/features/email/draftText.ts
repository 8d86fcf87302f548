import { having, listOf, text, type Checked } from '@shared/json/checks'
import {
  type EmailDraft,
  type EmailFields,
  fieldsOfDraft,
} from '@renderer/services/loomwell/emailDrafts/emailDraft'

const isEmailText = having({ to: text, cc: text, bcc: text, subject: text, body: text })

/** An e-mail as somebody writes it: the addresses of a field are one text. */
export type EmailText = Checked<typeof isEmailText>

/** Edits that were not stored, with what they were made to. */
export const isUnsavedEmail = having({
  edits: isEmailText,
  stored: having({
    to: listOf(text),
    cc: listOf(text),
    bcc: listOf(text),
    subject: text,
    body: text,
  }),
  revision: text,
})
export interface UnsavedEmail {
  edits: EmailText
  stored: EmailFields
  revision: string
}

const splitRecipients = (addresses: string): string[] =>
  addresses
    .split(/[,;]+/)
    .map((address) => address.trim())
    .filter(Boolean)

const textOfDraft = ({ to, cc, bcc, subject, bodyMarkdown: body }: EmailDraft): EmailText => ({
  to: to.join(', '),
  cc: cc.join(', '),
  bcc: bcc.join(', '),
  subject,
  body,
})

export const fieldsOfText = ({ to, cc, bcc, subject, body }: EmailText): EmailFields => ({
  to: splitRecipients(to),
  cc: splitRecipients(cc),
  bcc: splitRecipients(bcc),
  subject,
  body,
})

const isSameList = (a: readonly string[], b: readonly string[]) =>
  a.length === b.length && a.every((address, at) => address === b[at])

export const hasSameFields = (a: EmailFields, b: EmailFields): boolean =>
  a.subject === b.subject &&
  a.body === b.body &&
  isSameList(a.to, b.to) &&
  isSameList(a.cc, b.cc) &&
  isSameList(a.bcc, b.bcc)

/** What is written of a draft, and what the deployment has of it. */
export interface EditedDraft {
  readonly draft: EmailDraft
  readonly edits: EmailText
  /** What the deployment is known to have: the draft's own text, or what was stored last. */
  readonly stored: EmailFields
  /** It was changed elsewhere while somebody wrote here: nothing is stored or sent until it is read again. */
  readonly hasConflict: boolean
}

export const asStored = (draft: EmailDraft): EditedDraft => ({
  draft,
  edits: textOfDraft(draft),
  stored: fieldsOfDraft(draft),
  hasConflict: false,
})

export const isEdited = ({ edits, stored }: EditedDraft): boolean =>
  !hasSameFields(fieldsOfText(edits), stored)

/**
 * Takes in what the deployment has by now. `sent` was on its way there when the connection broke: found
 * there, it is no change by somebody else.
 */
export function withListed(
  edited: EditedDraft,
  listed: EmailDraft,
  sent?: EmailFields,
): EditedDraft {
  const now = fieldsOfDraft(listed)
  const isListed = (fields?: EmailFields) => fields !== undefined && hasSameFields(now, fields)
  const known = [fieldsOfText(edited.edits), edited.stored, fieldsOfDraft(edited.draft), sent]
  if (isListed(known[0])) return { ...edited, draft: listed, stored: now, hasConflict: false }
  if (!isEdited(edited)) return asStored(listed)
  if (known.some(isListed)) return { ...edited, draft: listed, stored: now, hasConflict: false }
  return { ...edited, hasConflict: true }
}

/** The draft with what somebody wrote before and could not store. */
export const withUnsaved = (
  listed: EmailDraft,
  { edits, stored: { body: bodyMarkdown, ...fields }, revision }: UnsavedEmail,
): EditedDraft =>
  withListed({ ...asStored({ ...listed, ...fields, bodyMarkdown, revision }), edits }, listed)
