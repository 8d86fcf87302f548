import { encodeSegment, formQuery } from '@shared/loomwellProtocol'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'

/** The addresses of the workflow pages. Each can say where its way back leads. */
export const workflowPath = (workflowId: string, query: { view?: 'log'; back?: string } = {}) =>
  `/workflows/${encodeSegment(workflowId)}${formQuery(query)}`

export const runPath = (
  { workflow_id, id }: Pick<WorkflowRun, 'workflow_id' | 'id'>,
  back?: string,
) => `/workflows/${encodeSegment(workflow_id)}/runs/${encodeSegment(id)}${formQuery({ back })}`

/** Somebody can write anything into an address: only what lies among the workflows is followed. */
export const workflowBackTarget = (value: string | null, fallback = '/workflows'): string =>
  value && /^\/workflows(?:$|\?|\/[^/])/.test(value) ? value : fallback
