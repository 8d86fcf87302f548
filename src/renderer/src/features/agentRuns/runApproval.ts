import type { AgentRunApproval } from '@renderer/features/approvals'
import type { AgentRunEvent } from '@renderer/services/loomwell/agentRuns/events'
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'
import { isOver } from './runRecords'
import { runText } from './runText'

/** What a run waits for, as far as its log tells; null while it waits for nothing. */
export function askedApproval(
  run: AgentRun,
  events: readonly AgentRunEvent[],
): AgentRunApproval | null {
  // A run that was stopped while it waited says no more of it.
  if (isOver(run)) return null
  const asked = events.findLast(({ kind }) => kind === 'approval')
  if (asked?.kind !== 'approval' || asked.data.state !== 'pending') return null
  const { approval_id, tool_call_id, action_hash, policy_generation, message } = asked.data
  return {
    id: approval_id,
    run_id: run.id,
    parent_turn_id: run.parent_turn_id,
    tool_call_id,
    action_hash,
    policy_generation,
    safe_preview: {
      operation: 'controlledAction',
      summary: runText(message, 2000) ?? 'Approval is required.',
    },
    state: 'pending',
  }
}
