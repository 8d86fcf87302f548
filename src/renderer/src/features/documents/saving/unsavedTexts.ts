import { having, listOf, text } from '@shared/json/checks'
import type { Connection } from '@renderer/services/session/connection'
import { keptValuesOf } from '@renderer/services/session/keptValues'
import type { KeptText } from './saveSessionTypes'

const required = { base: having({ revision: text, content: text }), text }
const optional = { sent: text, joined: having({ conflictId: text, text }) }
const isUnsavedText = having(required, {
  ...optional,
  earlier: listOf(having(required, optional)),
})

/** Texts that the deployment does not have yet, by the ids of their documents. */
export const unsavedTextsOf = (connection: Connection) =>
  keptValuesOf<KeptText>(connection, 'document', isUnsavedText)
