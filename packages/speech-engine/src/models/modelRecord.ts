import {
  filledText,
  having,
  listOf,
  oneOf,
  safeInteger,
  textOfLength,
  where,
  type Checked,
} from '@shared/json/checks'
import { MODEL_KINDS } from '../recogniser'

/** A plain file name: it cannot lead out of the model's folder. */
const fileName = where(textOfLength(1, 128), (name) => /^[\w-][\w.-]*$/.test(name))

const isModelFile = having(
  { name: fileName, role: filledText, url: filledText, bytes: safeInteger(1) },
  // Without it the sum of what arrived is kept, to notice damage later.
  { sha256: textOfLength(64, 64) },
)

export const isModelRecord = having({
  id: fileName,
  label: filledText,
  sublabel: filledText,
  kind: oneOf(MODEL_KINDS),
  files: listOf(isModelFile),
})

/** A model that people can download, or have downloaded. */
export type ModelRecord = Checked<typeof isModelRecord>
export type ModelFile = Checked<typeof isModelFile>
