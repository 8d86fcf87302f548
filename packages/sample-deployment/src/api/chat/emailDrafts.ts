/*
 * Shows, edits, sends and cancels the e-mail drafts of a conversation. A draft can be changed only
 * while its status is 'staged', and sending or cancelling ends that for good. Each change raises
 * the revision, and callers name the revision they saw, so two people or tabs cannot overwrite
 * each other unnoticed. Route handlers go through draftOf, staged and unchanged, each stricter
 * than the one before, and write through change. Settings decide whether the editing routes are
 * there and which record shape the list returns.
 */
import MarkdownIt from 'markdown-it'
import { z } from 'zod'
import type { EmailDraft } from '../../data/emailDrafts.ts'
import type { Person } from '../../data/people.ts'
import { uploadedFile } from '../../http/body.ts'
import { conflict, invalid, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'

const DRAFTS = '/chat-conversations/:conversationId/email-drafts'
const DRAFT = `${DRAFTS}/:draftId`

const expectedRevision = z.string()
const fields = z.strictObject({
  to: z.array(z.string()),
  cc: z.array(z.string()),
  bcc: z.array(z.string()),
  subject: z.string(),
  body: z.string(),
})
const edited = fields.extend({ expectedRevision })

/**
 * Leaves the owner out of the answer and turns the revision into text, the same form in which
 * expectedRevision comes back.
 */
const draftRecord = ({ user_id: _owner, revision, ...draft }: EmailDraft) => ({
  ...draft,
  revision: String(revision),
})

/**
 * With html on, the <u> tags in a body reach the rendered e-mail as tags; with linkify, bare web
 * addresses become links.
 */
const letters = new MarkdownIt({ html: true, linkify: true })

/** For mail programs that show plain text. Underlined words are the only HTML that people write. */
const withoutUnderlines = (body: string) => body.replace(/<\/?u>/g, '')

/** An older deployment keeps neither edits nor files nor signatures. */
function olderRecord(draft: EmailDraft) {
  const { attachments: _files, signatureState: _state, ...record } = draftRecord(draft)
  return { ...record, renderedPreviewHtml: letters.render(draft.bodyMarkdown) }
}

/** E-mails that an agent prepared and a person reviews before they leave. */
export function emailDraftRoutes(
  { signedIn, onlyWhile }: Routes,
  { data, idempotent, mail, settings }: World,
) {
  // Routes registered here depend on the setting; preview, send, cancel and the list use plain
  // signedIn and do not.
  const keepingEdits = onlyWhile(() => settings.keepsEmailDrafts).signedIn
  type Placed = { param(name: string): string; user: Person }

  // All three ids must match. A draft of another user or conversation gives the same not-found
  // answer as one that does not exist.
  function draftOf({ param, user }: Placed): EmailDraft {
    const draft = data.emailDrafts.find(
      (each) =>
        each.id === param('draftId') &&
        each.conversation_id === param('conversationId') &&
        each.user_id === user.id,
    )
    if (!draft) throw notFound('No such e-mail draft')
    return draft
  }
  function staged(call: Placed): EmailDraft {
    const draft = draftOf(call)
    if (draft.status === 'staged') return draft
    // The status is 'sent' or 'cancelled' here and goes into the message. The code lets a client
    // tell this conflict from a changed revision.
    throw conflict(`This e-mail was ${draft.status} already`, { code: 'already_resolved' })
  }
  /** The draft, if it still is what the caller saw. */
  function unchanged(call: Placed, revision: string): EmailDraft {
    const draft = staged(call)
    // The stored revision is a number and the caller's is text, so it is converted before the
    // comparison.
    if (String(draft.revision) !== revision) {
      throw conflict('The draft was changed elsewhere', { code: 'draft_revision_conflict' })
    }
    return draft
  }
  // Changes the stored draft in place. The revision is assigned last, so a patch cannot set it:
  // from revision 3, any patch leads to 4.
  function change(draft: EmailDraft, patch: Partial<EmailDraft>) {
    return draftRecord(Object.assign(draft, patch, { revision: draft.revision + 1 }))
  }

  signedIn.get(DRAFTS, {}, ({ param, user }) => {
    const { id } = data.chats.conversation(param('conversationId'), user)
    const drafts = data.emailDrafts.filter((each) => each.conversation_id === id)
    return { drafts: settings.keepsEmailDrafts ? drafts.map(draftRecord) : drafts.map(olderRecord) }
  })
  keepingEdits.patch(DRAFT, { body: edited }, (call) => {
    // The request calls the text body, the draft calls it bodyMarkdown. Taking expectedRevision
    // out as well keeps it from being written onto the draft.
    const { body, expectedRevision: revision, ...fields } = call.body
    return change(unchanged(call, revision), { ...fields, bodyMarkdown: body })
  })

  const upload = z.strictObject({
    file: uploadedFile,
    expectedRevision,
    idempotencyKey: z.string(),
  })
  keepingEdits.post(`${DRAFT}/attachments`, { form: true, body: upload }, (call) => {
    const { file, idempotencyKey } = call.body
    // Uses draftOf and not unchanged, because a repeated request still names the old revision,
    // which the first run has already raised.
    const scope = `${draftOf(call).id} attachment`
    return idempotent.once(scope, idempotencyKey, file, () => {
      // The revision is checked inside the callback, so the check belongs to the run that really
      // adds the file.
      const draft = unchanged(call, call.body.expectedRevision)
      const added = {
        id: newId(),
        filename: file.name,
        sizeBytes: file.size,
        source: 'user' as const,
      }
      return change(draft, { attachments: [...draft.attachments, added] })
    })
  })
  keepingEdits.delete(
    `${DRAFT}/attachments/:attachmentId`,
    { query: z.strictObject({ expectedRevision }) },
    (call) => {
      const draft = unchanged(call, call.query.expectedRevision)
      // An attachment id that is not on the draft removes nothing, yet the revision still rises.
      const attachments = draft.attachments.filter(({ id }) => id !== call.param('attachmentId'))
      return change(draft, { attachments })
    },
  )
  keepingEdits.post(
    `${DRAFT}/refresh-signature`,
    { body: z.strictObject({ expectedRevision }) },
    (call) => change(unchanged(call, call.body.expectedRevision), { signatureState: 'ready' }),
  )

  signedIn.post(`${DRAFT}/render-preview`, { body: fields }, (call) => {
    // Called only for its checks: a sent or cancelled draft gets no preview. The text to render
    // comes from the request, and the draft stays as it is.
    staged(call)
    return { renderedPreviewHtml: letters.render(call.body.body) }
  })

  // Older clients send what they show, newer ones name what the deployment keeps.
  const seen = z.strictObject({ expectedRevision, attachmentIds: z.array(z.string()) })
  // Both shapes are strict and share no field, so a request fits one of them at most, and the 'in'
  // checks below tell them apart.
  signedIn.post(`${DRAFT}/send`, { body: z.union([seen, fields]) }, (call) => {
    const given = call.body
    const draft =
      'expectedRevision' in given ? unchanged(call, given.expectedRevision) : staged(call)
    // A client that sends the fields replaces what the draft holds, so that the e-mail that leaves
    // is the one it showed.
    if ('body' in given) {
      const { body: bodyMarkdown, ...head } = given
      Object.assign(draft, { ...head, bodyMarkdown })
    }
    // Recipients in cc or bcc alone are not enough.
    if (draft.to.length === 0) throw invalid('to', 'Nobody would get this e-mail')
    const { subject, bodyMarkdown } = draft
    const text = withoutUnderlines(bodyMarkdown)
    const html = letters.render(bodyMarkdown)
    // Every address gets a message of its own that names only that address, so nobody sees the cc
    // or bcc list. An address listed twice gets two messages.
    for (const to of [...draft.to, ...draft.cc, ...draft.bcc]) {
      mail.send({ to, subject, text, html, code: null })
    }
    // The status changes after the loop. From then on, staged answers another send or cancel with
    // already_resolved.
    return change(draft, { status: 'sent' })
  })
  signedIn.post(`${DRAFT}/cancel`, { body: z.strictObject({}) }, (call) =>
    change(staged(call), { status: 'cancelled' }),
  )
}
