import { having, text } from '@shared/json/checks'
import { parseJson } from '@shared/json/records'
import type { Connection } from '@renderer/services/session/connection'
import type { UnsavedText } from './saveSessionTypes'

const isUnsavedText = having({ base: having({ revision: text, content: text }), text })

/** Texts that could not be written, with the drafts of their person: they outlast the window, but no log-out. */
export interface UnsavedTexts {
  read(documentId: string): Promise<UnsavedText | null>
  /** Null when nothing is left of it. */
  keep(documentId: string, unsaved: UnsavedText | null): void
}

export function unsavedTextsOf({ session, drafts }: Connection): UnsavedTexts {
  const { instanceId, apiBase, userId } = session
  const owner = { instanceId: instanceId ?? apiBase, userId }
  const keyOf = (documentId: string) => `document:${documentId}`
  return {
    async read(documentId) {
      const kept = await drafts.read(owner).catch(() => ({}))
      const unsaved = parseJson(new Map(Object.entries(kept)).get(keyOf(documentId)) ?? '')
      return isUnsavedText(unsaved) ? unsaved : null
    },
    keep(documentId, unsaved) {
      const change = { chat: keyOf(documentId), text: unsaved ? JSON.stringify(unsaved) : '' }
      drafts
        .write({ ...owner, ...change })
        .catch((failure: unknown) => console.warn('Unable to keep an unsaved text.', failure))
    },
  }
}
