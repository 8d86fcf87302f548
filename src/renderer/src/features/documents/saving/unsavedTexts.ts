import { having, listOf, text } from '@shared/json/checks'
import type { Connection } from '@renderer/services/session/connection'
import { keptValuesOf } from '@renderer/services/drafts/keptValues'
import type { KeptText } from './saveSessionTypes'

const required = { base: having({ revision: text, content: text }), text }
const optional = { was: text, sent: text, joined: having({ text }, { conflictId: text }) }
const isUnsavedText = having(required, {
  ...optional,
  path: text,
  earlier: listOf(having(required, optional)),
})

/** Texts that the deployment does not have yet, by the ids of their documents. */
export const unsavedTextsOf = (connection: Connection) =>
  keptValuesOf<KeptText>(connection, 'document', isUnsavedText)
