/*
 * Turns calls on the drafts of one conversation into requests to the deployment and checks what
 * comes back. Changes to a draft send the revision the caller holds and answer a newly parsed
 * draft, which has to replace the caller's for the next change. Most calls go through `request`
 * with a route template; only `attach` deals with the transport itself, since it has a file to
 * carry. `sendFields` and `renderPreview` take the written fields instead of a revision.
 */
import { isRecord } from '@shared/json/records'
import { requiredFilePart } from '@shared/loomwellProtocol'
import { InvalidAnswerError } from '../invalidAnswer'
import { requestOf } from '../requestCommand'
import { withHttpErrors, type LoomwellTransport } from '../transport'
import { formOf } from '../uploads/form'
import { type EmailDraft, type EmailFields, parseEmailDraft } from './emailDraft'

/** The e-mails that agents have prepared in one conversation. Every change answers the changed draft. */
export interface EmailDraftClient {
  list(): Promise<EmailDraft[]>
  update(draft: EmailDraft, fields: EmailFields): Promise<EmailDraft>
  /** Tells how far it is under the upload's id. */
  attach(draft: EmailDraft, file: File, uploadId: string): Promise<EmailDraft>
  detach(draft: EmailDraft, attachmentId: string): Promise<EmailDraft>
  refreshSignature(draft: EmailDraft): Promise<EmailDraft>
  /** Sends what the deployment keeps, if it still is this revision with these attachments. */
  send(draft: EmailDraft): Promise<void>
  /** For a deployment that keeps no edits. */
  sendFields(draftId: string, fields: EmailFields): Promise<void>
  /** HTML of the whole e-mail, from a deployment that keeps no edits. */
  renderPreview(draftId: string, fields: EmailFields): Promise<string>
  cancel(draftId: string): Promise<void>
}

const DRAFTS = '/chat-conversations/{conversationId}/email-drafts'
/**
 * `as const` keeps the literal type, which would otherwise widen to `string`.
 */
const DRAFT = `${DRAFTS}/{draftId}` as const

function changedDraft(answer: unknown): EmailDraft {
  const draft = parseEmailDraft(answer)
  // An answer that is no draft has to fail here: without a draft the caller would have no revision
  // for its next change.
  if (!draft) throw new InvalidAnswerError('The deployment sent an unexpected answer.')
  return draft
}

export function createEmailDraftClient(
  transport: LoomwellTransport,
  conversationId: string,
): EmailDraftClient {
  const request = requestOf(transport)
  const at = (draftId: string) => ({ conversationId, draftId })

  return {
    async list() {
      const answer = await request(`GET ${DRAFTS}`, { conversationId })
      if (!isRecord(answer) || !Array.isArray(answer.drafts))
        throw new InvalidAnswerError('The deployment sent an unexpected answer.')
      // A single entry that cannot be read is left out, while an answer without a list fails as a
      // whole.
      return answer.drafts.map(parseEmailDraft).filter((draft) => draft !== null)
    },
    update: async ({ id, revision: expectedRevision }, fields) =>
      changedDraft(await request(`PATCH ${DRAFT}`, at(id), { ...fields, expectedRevision })),

    async attach({ id, revision: expectedRevision }, file, uploadId) {
      // Read once and ahead of both ways, so that the command and the form carry the same bytes.
      const bytes = new Uint8Array(await file.arrayBuffer())
      const payload = {
        name: file.name,
        contentType: file.type || 'application/octet-stream',
        bytes,
      }
      // The upload's ID doubles as idempotency key, so repeating an upload has to reuse the ID and
      // a new file needs another.
      const metadata = { expectedRevision, idempotencyKey: uploadId }
      // This path is put together by hand, so the IDs are encoded here: `draft/1` becomes
      // `draft%2F1` and stays one segment.
      const [conversation, draft] = [conversationId, id].map(encodeURIComponent)
      // A function, so that the form is built only if `runCommandOr` calls for it.
      const sendForm = () => {
        const form = withHttpErrors(() => formOf([requiredFilePart(payload, 'Email attachment')]))
        for (const [name, value] of Object.entries(metadata)) form.append(name, value)
        const path = `/chat-conversations/${conversation}/email-drafts/${draft}/attachments`
        return transport.fetchLoomwellForm(path, form)
      }
      const args = { ...at(id), ...metadata, uploadId, file: payload }
      return changedDraft(
        await transport.runCommandOr('loomwell_email_draft_attachment_upload', args, sendForm),
      )
    },
    // The revision travels in the query here, not in a body as with the other changes.
    detach: async ({ id, revision }, attachmentId) =>
      changedDraft(
        await request(`DELETE ${DRAFT}/attachments/{attachmentId}?expectedRevision={revision}`, {
          ...at(id),
          attachmentId,
          revision,
        }),
      ),
    refreshSignature: async ({ id, revision: expectedRevision }) =>
      changedDraft(await request(`POST ${DRAFT}/refresh-signature`, at(id), { expectedRevision })),

    async send({ id, revision: expectedRevision, attachments }) {
      // Names the attachments the caller has seen, in the draft's order; an empty list says that
      // there were none.
      const attachmentIds = attachments.map((attachment) => attachment.id)
      await request(`POST ${DRAFT}/send`, at(id), { expectedRevision, attachmentIds })
    },
    async sendFields(draftId, fields) {
      // The same route as `send`, told apart by its body: the fields themselves, with neither
      // revision nor attachments.
      await request(`POST ${DRAFT}/send`, at(draftId), fields)
    },
    async renderPreview(draftId, fields) {
      const answer = await request(`POST ${DRAFT}/render-preview`, at(draftId), fields)
      const html = isRecord(answer) ? answer.renderedPreviewHtml : null
      // Unlike a malformed draft, an answer without HTML is no error and gives an empty preview.
      return typeof html === 'string' ? html : ''
    },
    async cancel(draftId) {
      // No revision goes along, so the caller needs nothing but the draft's ID.
      await request(`POST ${DRAFT}/cancel`, at(draftId), {})
    },
  }
}
