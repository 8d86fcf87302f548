import { having, text } from '@shared/json/checks'
import { CLIENT_ID } from '@renderer/services/loomwell/clientId'
import type { Connection } from '@renderer/services/session/connection'
import { keptValuesOf } from '@renderer/services/session/keptValues'
import { announcePage, openPages } from '@renderer/services/session/openPages'
import type { UnsavedText } from './saveSessionTypes'

const isUnsavedText = having(
  { base: having({ revision: text, content: text }), text },
  { sent: text, joined: having({ conflictId: text, text }) },
)

/** Texts that the deployment does not have yet. Each window keeps its own. */
export interface UnsavedTexts {
  /** What was left of a document by windows that are gone, the oldest first. From now on it is the caller's. */
  takeOver(documentId: string): Promise<UnsavedText[]>
  /** Null when nothing is left of it. */
  keep(documentId: string, unsaved: UnsavedText | null): void
}

export function unsavedTextsOf(connection: Connection): UnsavedTexts {
  const kept = keptValuesOf<UnsavedText>(connection, 'document', isUnsavedText)
  announcePage()
  return {
    async takeOver(documentId) {
      const [texts, pages] = await Promise.all([kept.list(`${documentId}:`), openPages()])
      const left = texts.filter(([id]) => {
        const page = id.slice(documentId.length + 1)
        return page === CLIENT_ID || !pages.has(page)
      })
      for (const [id] of left) kept.keep(id, null)
      return left.map(([, unsaved]) => unsaved)
    },
    keep: (documentId, unsaved) => kept.keep(`${documentId}:${CLIENT_ID}`, unsaved),
  }
}
