import { isUuid } from '@shared/ids/uuid'
import { exactly, nullable, textOfLength, type Checked } from '@shared/json/checks'

const revision = textOfLength(1, 128)

const isComparisonReference = exactly({
  node_id: isUuid,
  before_revision: nullable(revision),
  after_revision: revision,
})

/** The two revisions between which a document changed; without an earlier one the change created it. */
export type ComparisonReference = Checked<typeof isComparisonReference>

export const parseComparisonReference = (value: unknown): ComparisonReference | undefined =>
  isComparisonReference(value) ? value : undefined
