/*
 * Chooses the sentence for a step without attempts, from the step's events first and the run's
 * state second.
 */
import { textOf } from '@shared/json/records'
import type {
  WorkflowRun,
  WorkflowRunEvent,
} from '@renderer/services/loomwell/workflows/runRecords'
import { runIsLive } from '../runWording'

/** Why there is nothing to read of a step. */
export function whyNoAttempts(
  run: Pick<WorkflowRun, 'current_node_id' | 'status'>,
  nodeId: string,
  /** The log of the step. */
  activity: readonly Pick<WorkflowRunEvent, 'attempt_id' | 'data' | 'kind'>[],
): string {
  // A failure that names an attempt happened after one had begun, so it does not explain why there
  // is none.
  const failure = activity.find(({ attempt_id, kind }) => kind === 'run_failed' && !attempt_id)
  const message = textOf(failure?.data?.message)
  // An unreachable connector's message is continued with a comma, so it reads well only without a
  // closing full stop.
  if (message)
    return failure?.data?.reason === 'connector_unreachable'
      ? `${message}, so the Agent did not start. Retry from the failed step once it is reachable.`
      : `The Agent did not start. ${message}`
  if (failure) return 'This Run failed before the Agent started. No execution thread was created.'
  // Waiting is claimed only for the current step of a live run.
  return run.current_node_id === nodeId && runIsLive(run)
    ? 'Waiting for this Agent to start. Its recorded messages will appear here.'
    : 'This Agent has not run in this execution. There are no recorded messages yet.'
}
