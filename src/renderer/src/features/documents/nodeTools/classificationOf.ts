import {
  type ClassificationProjection,
  isClassification,
} from '@renderer/services/loomwell/classification'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'

/** How widely a document may be known, as its own record says; null when it says nothing of it. */
export function documentClassificationProjection(
  document: LoomwellDocument,
): ClassificationProjection | null {
  const { id, path, classification, classificationSource, inheritedFromPath, canEdit } = document
  if (classification === undefined) return null
  return {
    nodeId: id,
    path,
    kind: 'document',
    classification: isClassification(classification) ? classification : null,
    classificationSource: classificationSource ?? 'direct',
    inheritedFromPath,
    canEdit: canEdit ?? false,
  }
}
