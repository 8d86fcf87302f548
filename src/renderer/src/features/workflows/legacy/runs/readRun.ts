/*
 * Fetches a run and then its whole event trace, page by page, joined in the order received.
 */
import { InvalidAnswerError } from '@renderer/services/loomwell/invalidAnswer'
import type { OlderWorkflowApi } from '@renderer/services/loomwell/workflows/olderApi'
import type {
  WorkflowRun,
  WorkflowRunEvent,
} from '@renderer/services/loomwell/workflows/runRecords'

export interface RunWithTrace {
  run: WorkflowRun
  trace: readonly WorkflowRunEvent[]
}

type Api = Pick<OlderWorkflowApi, 'events' | 'getRun'>

/** Reads a run with all that has happened in it. */
export async function readRun(
  api: Api,
  workflowId: string,
  runId: string,
  signal: AbortSignal,
): Promise<RunWithTrace> {
  const run = await api.getRun(runId, signal)
  if (run.workflow_id !== workflowId)
    throw new InvalidAnswerError('This Workflow Run belongs to a different Workflow.')
  let page = await api.events(runId, 0, undefined, signal)
  const trace = page.events
  while (page.has_more) {
    // Goes on from next_seq and passes the last page's high_water along; null is sent as
    // undefined.
    const next = await api.events(runId, page.next_seq, page.high_water ?? undefined, signal)
    // A cursor that stays, say 40 after 40, would otherwise keep the loop asking for the same
    // page.
    if (next.next_seq <= page.next_seq) throw new Error('Workflow Run trace did not advance.')
    trace.push(...next.events)
    page = next
  }
  return { run, trace }
}
