import type { WorkflowNodeState } from '@renderer/features/workflowGraph'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import type {
  WorkflowRun,
  WorkflowRunEvent,
} from '@renderer/services/loomwell/workflows/runRecords'

const COMPLETES = ['node_completed', 'human_review_chosen', 'run_finished']

const STATE_OF_CURRENT: Partial<Record<string, WorkflowNodeState>> = {
  running: 'running',
  waiting_for_human: 'waiting',
  needs_attention: 'attention',
  failed: 'failed',
  stopped: 'stopped',
}

/**
 * How far a run is at each step, from its log in order. A step that was entered again is as if it were new, and
 * nobody is told that it runs while nobody knows.
 */
export function executionNodeStates(
  { trigger }: WorkflowGraph,
  { current_node_id: current, status }: Pick<WorkflowRun, 'current_node_id' | 'status'>,
  events: readonly Pick<WorkflowRunEvent, 'kind' | 'node_id'>[],
  isConnected: boolean,
): Record<string, WorkflowNodeState> {
  const states = new Map<string, WorkflowNodeState>()
  for (const { kind, node_id } of events) {
    if (kind === 'trigger_accepted') states.set(trigger.id, 'completed')
    else if (node_id && COMPLETES.includes(kind)) states.set(node_id, 'completed')
    else if (node_id && kind === 'node_started') states.delete(node_id)
  }
  const state = STATE_OF_CURRENT[status]
  if (current && state && (state !== 'running' || isConnected)) states.set(current, state)
  return Object.fromEntries(states)
}
