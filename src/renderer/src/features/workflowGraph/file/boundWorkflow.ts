import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import type { Workflow } from '@renderer/services/loomwell/workflows/workflow'
import { createWorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import type { LoomwellTransport } from '@renderer/services/loomwell/transport'

const isBoundTo = ({ source }: Workflow, documentId: string): boolean =>
  source?.state === 'bound' && source.document_id === documentId

/** The workflow that a document is the source of, as the deployment has it now. */
export async function findBoundWorkflow(
  transport: LoomwellTransport,
  documentId: string,
  signal: AbortSignal,
): Promise<Workflow | null> {
  const api = createWorkflowWorkspaceApi(transport, 3)
  const listed = (await api.list(signal)).find((workflow) => isBoundTo(workflow, documentId))
  if (!listed) return null
  const { workflow } = await api.source(listed.id, signal)
  return isBoundTo(workflow, documentId) ? workflow : null
}

/** What the deployment has read in this revision of the document; null when it knows no better than we do. */
export function graphOfRevision(
  { draft_graph, source, validation }: Workflow,
  revision: string,
): WorkflowGraph | null {
  const isOfRevision =
    revision !== '' &&
    source?.validation_state === 'validated' &&
    source.projected_revision === revision &&
    source.validated_revision === revision
  return (isOfRevision && validation.valid && draft_graph) || null
}
