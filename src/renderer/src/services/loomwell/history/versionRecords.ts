import { having, nullable, text, wholeNumber, type Checked } from '@shared/json/checks'

/** A person or an agent, as far as the deployment still knows them. */
const isActor = having({}, { id: nullable(text), label: nullable(text) })

const isStoredEvent = having(
  { ordinal: wholeNumber(), action: text, created_at: text },
  {
    actor: nullable(isActor),
    classification_before: nullable(text),
    classification_after: nullable(text),
    operation_id: nullable(text),
    parent_ordinal: nullable(wholeNumber()),
    reverts_ordinal: nullable(wholeNumber()),
    from_path: nullable(text),
    to_path: nullable(text),
    revision_after: nullable(text),
    snapshot_seq: nullable(wholeNumber()),
  },
)

const toHistoryEvent = (event: Checked<typeof isStoredEvent>) => ({
  /** Its number in the history of the node, by which other events refer to it. */
  ordinal: event.ordinal,
  /** What kind of change, such as "edit" or "move"; deployments may name kinds that are unknown here. */
  action: event.action,
  actor: event.actor,
  classificationBefore: event.classification_before,
  classificationAfter: event.classification_after,
  operationId: event.operation_id,
  parentOrdinal: event.parent_ordinal,
  revertsOrdinal: event.reverts_ordinal,
  fromPath: event.from_path,
  toPath: event.to_path,
  revisionAfter: event.revision_after,
  /** The saved version that keeps what the change replaced. */
  snapshotSeq: event.snapshot_seq ?? null,
  createdAt: event.created_at,
})

/** One change in the life of a document, file or folder. */
export type HistoryEvent = ReturnType<typeof toHistoryEvent>

/** Null for what is no event. */
export const normalizeHistoryEvent = (value: unknown): HistoryEvent | null =>
  isStoredEvent(value) ? toHistoryEvent(value) : null

export const isStoredVersion = having(
  { seq: wholeNumber(), contents: text, created_at: text },
  {
    node_id: nullable(text),
    preserved_revision: nullable(text),
    content_type: nullable(text),
    source: nullable(text),
    actor: nullable(isActor),
  },
)

export const normalizeDocumentVersion = (version: Checked<typeof isStoredVersion>) => ({
  nodeId: version.node_id,
  /** The revision whose content it keeps. */
  preservedRevision: version.preserved_revision,
  seq: version.seq,
  contents: version.contents,
  contentType: version.content_type,
  source: version.source,
  /** Who replaced this content, and when; not who wrote it. */
  actor: version.actor,
  createdAt: version.created_at,
})

/** What a document held before a change. */
export type DocumentVersion = ReturnType<typeof normalizeDocumentVersion>
