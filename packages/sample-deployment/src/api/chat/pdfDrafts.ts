/*
 * Turns the newest PDF draft of a conversation into a downloadable file. Finalizing stores
 * currentPdf on the draft itself, and the file route serves the PDF only once that is there, so
 * the calls have to come in this order.
 */
import type { PdfDraft } from '../../data/chats.ts'
import type { Person } from '../../data/people.ts'
import { notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { pdfOf } from '../../outside/pdf.ts'
import type { World } from '../../world.ts'
import { CONVERSATION } from './conversations.ts'

/** The PDF that an agent prepared in a conversation, and the file that becomes of it. */
export function pdfDraftRoutes({ signedIn }: Routes, { data: { chats } }: World) {
  function draftOf(conversationId: string, user: Person): PdfDraft {
    const { messages } = chats.conversation(conversationId, user)
    // Takes the last document of the latest message that has a document list; drafts in earlier
    // messages are out of reach.
    const draft = messages.findLast((each) => each.generated_documents)?.generated_documents?.at(-1)
    if (!draft) throw notFound('This conversation has no PDF draft')
    return draft
  }
  signedIn.post(`${CONVERSATION}/generated-pdf/finalize`, {}, ({ param, user }) => {
    const draft = draftOf(param('conversationId'), user)
    // Leads to the file route below, with the draft's scopeId in the place of the conversation id.
    const downloadUrl = `/v1/chat-conversations/${draft.scopeId}/generated-pdf/file`
    const currentPdf = { downloadUrl, filename: `${draft.title}.pdf` }
    return Object.assign(draft, { hasCurrentPdf: true, currentPdf })
  })
  signedIn.get(`${CONVERSATION}/generated-pdf/file`, {}, ({ param, user }) => {
    const { currentPdf, estimatedPages, title } = draftOf(param('conversationId'), user)
    if (!currentPdf) throw notFound('The PDF has not been made yet')
    const headers = { 'content-type': 'application/pdf' }
    // The bytes are made anew from title and page count at each download; finalizing stores no
    // file.
    return new Response(pdfOf(title, estimatedPages), { headers })
  })
}
