import {
  type Classification,
  classificationLabel,
  type ClassificationChange,
  type ClassificationProjection,
  createClassificationClient,
} from '@renderer/services/loomwell/classification'
import { announceNodeChange } from '@renderer/services/loomwell/knowledge/nodeChanges'
import type { Connection } from '@renderer/services/session/connection'
import { offerClassificationUndo } from './offerClassificationUndo'

/** What holds for a node after a change. What the deployment leaves out has stayed as it was. */
const projectionAfter = (
  before: ClassificationProjection,
  change: ClassificationChange,
): ClassificationProjection => ({
  ...before,
  classification: change.classification ?? null,
  classificationSource: change.classificationSource ?? before.classificationSource,
  inheritedFromPath: change.inheritedFromPath ?? before.inheritedFromPath,
  canEdit: change.canEdit ?? before.canEdit,
})

/**
 * Classifies a node, unless somebody else has done so meanwhile. Everything that shows the node hears of
 * it, now and when the change is undone.
 */
export async function changeClassification(
  connection: Connection,
  before: ClassificationProjection,
  classification: Classification,
) {
  const { transport, session } = connection
  const { path } = before
  const change = await createClassificationClient(transport).setKnowledgeClassification(
    path,
    classification,
    before.classification ?? null,
  )
  if (session.signal.aborted) return
  const projection = projectionAfter(before, change)
  announceNodeChange({ path, projection })
  if (!change.changed) return
  const from = classificationLabel(before.classification)
  const to = classificationLabel(projection.classification)
  offerClassificationUndo(
    connection,
    {
      ...change,
      path,
      message: `Classification changed from ${from} to ${to}.`,
      undoneMessage: `Classification change undone (${to} → ${from}).`,
    },
    async (at, client) =>
      announceNodeChange({ path: at, projection: await client.getKnowledgeClassification(at) }),
  )
}
