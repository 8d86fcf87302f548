import type { Startable } from '@shared/startable'
import type {
  AgentRunApproval,
  Decision,
  KnowledgeApprovalBinding,
} from '@renderer/features/approvals'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { AgentRunEvent } from '@renderer/services/loomwell/agentRuns/events'
import type { RunConnection } from '@renderer/services/loomwell/agentRuns/follower'
import type { AgentRun } from '@renderer/services/loomwell/agentRuns/runRecords'

export type RunAction = 'steer' | 'stop' | 'approval' | 'clear'

export interface AgentRunsState {
  /** Null until the deployment has listed them. */
  readonly runs: readonly AgentRun[] | null
  readonly selectedRunId: string | null
  /** Newer than its entry in the list after it was cleared from there. */
  readonly selectedRun: AgentRun | null
  /** Everything that is known of the selected run, from its first event on and without a gap. */
  readonly events: readonly AgentRunEvent[]
  /** The log is shorter than when the run was selected. */
  readonly isHistoryLoading: boolean
  /** What the selected run waits for; null also until its whole effect is known. */
  readonly approval: AgentRunApproval | null
  readonly isLoading: boolean
  readonly connection: RunConnection
  /** Empty when nothing went wrong. */
  readonly error: string
  /** Somebody has asked for it in vain. */
  readonly isRefused: boolean
  readonly notice: string
  readonly busy: RunAction | null
}

export const NOTHING_KNOWN: AgentRunsState = {
  runs: null,
  selectedRunId: null,
  selectedRun: null,
  events: [],
  isHistoryLoading: false,
  approval: null,
  isLoading: true,
  connection: 'connecting',
  error: '',
  isRefused: false,
  notice: '',
  busy: null,
}

/**
 * The background runs of one chat, or all of a person, with the log of the one that is looked at. They are started
 * once.
 */
export interface AgentRuns extends Startable {
  readonly store: ReadableStore<AgentRunsState>
  select(runId: string): void
  /** The commands tell whether the deployment took them. Only one is on its way at a time. */
  steer(runId: string, message: string, key: string): Promise<boolean>
  stop(runId: string): Promise<boolean>
  clear(runId: string): Promise<boolean>
  decide(
    approval: AgentRunApproval,
    decision: Decision,
    binding?: KnowledgeApprovalBinding,
  ): Promise<boolean>
  /** Does again what has failed: a command that got no answer, else the reading of the runs. */
  retry(): void
  /** A command whose answer was lost has been carried out. */
  clearError(): void
}
