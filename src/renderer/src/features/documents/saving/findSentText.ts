import type { DocumentClient } from '@renderer/services/loomwell/knowledge/documentClient'
import type { DocumentFormat } from './documentFormat'
import type { FormerTexts } from './formerTexts'
import { holdsText, joinTexts } from './joinTexts'
import { type ResolveState, resolveStateFromConflict } from './resolveState'
import type { StoredText, UnsavedText } from './saveSessionTypes'

/** A text that was sent without an answer, so that nobody knows whether it has arrived. */
export interface SentText extends Pick<UnsavedText, 'base' | 'joined'> {
  readonly mine: string
}

export interface Whereabouts {
  /** What the deployment keeps now. */
  fresh: StoredText & { readonly path: string }
  /** The sent text has become part of it, or of a version before it. */
  isStored: boolean
  /** The conflict in which the sent text waits. */
  parked?: ResolveState
}

interface Archive {
  client: Pick<DocumentClient, 'readDocumentById' | 'listConflicts'>
  format: DocumentFormat
  formerTexts?: FormerTexts
}

/** Whether a stored text holds all of a sent one: others may have written on top of it. */
export function holdsSentText(
  { content }: Pick<StoredText, 'content'>,
  { base, mine }: SentText,
  { editableText }: DocumentFormat,
): boolean {
  const stored = editableText(content)
  return joinTexts(mine, editableText(base.content), stored).text === stored
}

/** Without this, people would be in conflict with their own text, or twice with the same one. */
export async function findSentText(
  documentId: string,
  sent: SentText,
  { client, format, formerTexts }: Archive,
): Promise<Whereabouts> {
  const { base, mine } = sent
  const known = sent.joined?.conflictId
  const holds = (stored: Pick<StoredText, 'content'>) => holdsSentText(stored, sent, format)
  const fresh = await client.readDocumentById(documentId)
  const { path } = fresh
  const isThere = holds(fresh)

  const conflicts = isThere && !known ? [] : await client.listConflicts(path)
  const parked = conflicts
    .map((conflict) => resolveStateFromConflict(conflict, format))
    .find(({ conflictId, baseRevision, mergedContent }) =>
      known
        ? conflictId === known
        : baseRevision === base.revision &&
          holdsText(mergedContent, mine, format.editableText(base.content)),
    )
  if (parked) return { fresh, isStored: isThere, parked }

  /** What others have changed or removed since does not come back. */
  async function wasThere(): Promise<boolean> {
    if (!formerTexts || fresh.revision === base.revision) return false
    for await (const content of formerTexts(path, base.revision)) {
      if (holds({ content })) return true
    }
    return false
  }
  return { fresh, isStored: isThere || (await wasThere()) }
}
