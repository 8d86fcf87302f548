import { having, text } from '@shared/json/checks'
import type { Connection } from '@renderer/services/session/connection'
import { keptValuesOf } from '@renderer/services/session/keptValues'
import type { UnsavedText } from './saveSessionTypes'

const isUnsavedText = having(
  { base: having({ revision: text, content: text }), text },
  { sent: text, joined: having({ conflictId: text, text }) },
)

/** Texts that the deployment does not have yet, by the ids of their documents. */
export const unsavedTextsOf = (connection: Connection) =>
  keptValuesOf<UnsavedText>(connection, 'document', isUnsavedText)
