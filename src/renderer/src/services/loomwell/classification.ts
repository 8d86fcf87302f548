import {
  flag,
  having,
  listOf,
  nullable,
  text,
  wholeNumber,
  type Checked,
} from '@shared/json/checks'
import { plainWords } from '@renderer/kit/lib/plainWords'
import { admit } from './invalidAnswer'
import { commandsOf } from './requestCommand'
import type { LoomwellTransport } from './transport'

const CLASSIFICATION_LABELS = {
  public: 'Public',
  internal: 'Internal',
  confidential: 'Confidential',
}

/** How widely the content of a document or file may be known, as people can choose it. */
export type Classification = keyof typeof CLASSIFICATION_LABELS

/** Only what has none is unclassified: one that this program does not know may be the strictest of all. */
export const classificationLabel = (classification: string | null | undefined): string =>
  classification ? plainWords(classification, CLASSIFICATION_LABELS) : 'Unclassified'

export const CLASSIFICATION_CHOICES = (Object.keys(CLASSIFICATION_LABELS) as Classification[]).map(
  (value) => ({ value, label: CLASSIFICATION_LABELS[value] }),
)

/** The change that an undo names, and until when it can be undone. */
const undoable = { operationId: nullable(text), undoExpiresAt: nullable(text) }
const shown = {
  classification: nullable(text),
  /** "linked_document" when the node follows another document, which is set in its place. */
  classificationSource: nullable(text),
  inheritedFromPath: nullable(text),
}

const isProjection = having({ nodeId: text, path: text, kind: text, canEdit: flag }, shown)
export type ClassificationProjection = Checked<typeof isProjection>

const isChange = having({}, { ...shown, ...undoable, canEdit: flag, changed: flag })
export type ClassificationChange = Checked<typeof isChange>

const isPreflight = having(
  {
    eligibleCount: wholeNumber(),
    unclassifiedCount: wholeNumber(),
    sample: listOf(having({ nodeId: text, path: text }, { classification: nullable(text) })),
    sampleTruncated: flag,
  },
  { manifestHash: nullable(text) },
)
/** What a folder holds. Its manifest hash binds a later change to exactly this content. */
export type ClassificationPreflight = Checked<typeof isPreflight>

const isBulkChange = having({ changedCount: wholeNumber() }, undoable)
type BulkClassificationChange = Checked<typeof isBulkChange>

export interface ClassificationClient {
  getKnowledgeClassification(path: string): Promise<ClassificationProjection>
  /** Takes effect only while the node still has the expected classification. */
  setKnowledgeClassification(
    path: string,
    classification: Classification | null,
    expectedClassification: string | null,
    operationId?: string,
  ): Promise<ClassificationChange>
  preflightKnowledgeClassification(
    rootPath: string,
    sampleLimit?: number,
  ): Promise<ClassificationPreflight>
  /** Classifies everything in a folder, as its preflight found it. */
  bulkSetKnowledgeClassification(
    rootPath: string,
    classification: Classification,
    manifestHash: string,
    operationId?: string,
  ): Promise<BulkClassificationChange>
  undoKnowledgeClassification(path: string, operationId: string): Promise<void>
}

export function createClassificationClient({
  runCommand,
}: Pick<LoomwellTransport, 'runCommand'>): ClassificationClient {
  const ask = commandsOf(runCommand, 'loomwell_knowledge_classification_')

  return {
    getKnowledgeClassification: async (path) => admit(await ask('get', { path }), isProjection),
    setKnowledgeClassification: async (path, classification, expectedClassification, operationId) =>
      admit(
        await ask('set', { path, classification, expectedClassification, operationId }),
        isChange,
      ),
    preflightKnowledgeClassification: async (rootPath, sampleLimit = 5) =>
      admit(await ask('preflight', { rootPath, sampleLimit }), isPreflight),
    bulkSetKnowledgeClassification: async (rootPath, classification, manifestHash, operationId) =>
      admit(
        await ask('bulk', { rootPath, classification, manifestHash, operationId }),
        isBulkChange,
      ),
    async undoKnowledgeClassification(path, operationId) {
      await ask('undo', { path, operationId })
    },
  }
}
