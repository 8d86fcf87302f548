import type { Connection } from '@renderer/services/session/connection'
import type { DocumentAccessCheck } from '@renderer/services/loomwell/workspaceEvents'

/** Whoever may still see a document notices nothing of a check that is answered by then. */
const PATIENCE_MS = 1000

interface AccessCheckOptions<Answer> extends Omit<DocumentAccessCheck, 'status'> {
  /** Reads the document on the rights that the person has now. */
  read: () => Promise<Answer>
  /** Where the document is by then: somebody may have moved it. */
  pathOf: (answer: Answer) => string
  /** The answer takes long: until it is there, nobody may see the document. */
  onHidden?: () => void
  onAllowed: (answer: Answer) => void
  onDenied: (failure: unknown) => void
  /** Ends the check without an answer. */
  signal: AbortSignal
}

/** Finds out whether the person may still see a document, and tells its editors. */
export async function checkDocumentAccess<Answer>(
  { clock, events }: Connection,
  { path, accessChange, read, pathOf, signal, ...host }: AccessCheckOptions<Answer>,
): Promise<void> {
  const tell = (status: DocumentAccessCheck['status'], at = path) =>
    events.dispatchDocumentAccessCheck({ path: at, accessChange, status })
  tell('pending')
  const cancelWait = clock.after(PATIENCE_MS, () => {
    if (signal.aborted) return
    host.onHidden?.()
    tell('hidden')
  })
  try {
    const answer = await read()
    host.onAllowed(answer)
    for (const at of new Set([path, pathOf(answer)])) tell('allowed', at)
  } catch (failure) {
    if (signal.aborted) return
    host.onDenied(failure)
    tell('denied')
  } finally {
    cancelWait()
  }
}
