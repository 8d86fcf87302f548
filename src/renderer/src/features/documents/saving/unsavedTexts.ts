import { having, text } from '@shared/json/checks'
import type { Connection } from '@renderer/services/session/connection'
import { type KeptValues, keptValuesOf } from '@renderer/services/session/keptValues'
import type { UnsavedText } from './saveSessionTypes'

const isUnsavedText = having({ base: having({ revision: text, content: text }), text })

/** Texts that could not be written. */
export const unsavedTextsOf = (connection: Connection): KeptValues<UnsavedText> =>
  keptValuesOf<UnsavedText>(connection, 'document', isUnsavedText)
