import type { ActionOf, LoomwellTransport } from '../transport'
import {
  parseEventPage,
  parseProposalDecisionResponse,
  parseRun,
  parseRunList,
  parseRuns,
  type AgentRunList,
  type AgentRunProposalDecision,
} from './answers'
import { MAX_PAGE_EVENTS, type AgentRunEventPage } from './events'
import type { AgentRun } from './runRecords'

/** The same key marks the same command, however often it is sent. */
interface Keyed {
  idempotency_key: string
}

interface SteerRequest extends Keyed {
  message: string
}

interface AgentRunDecisionRequest extends Keyed {
  decision: 'allow' | 'deny'
  approval_id: string
  tool_call_id: string
  action_hash: string
  expected_policy_generation: number
  /** Comes from the exact review of a change to the knowledge store. */
  native_knowledge_binding?: unknown
}

interface LaunchProposalDecisionRequest extends Keyed {
  decision: 'allow' | 'deny'
  expected_policy_generation: number
}

interface RunFilter {
  status?: string
  conversationId?: string
  cursor?: string
}

interface EventRange {
  afterSeq?: number
  highWater?: number
  limit?: number
}

/** The background runs of the signed-in person. Every answer is admitted whole or refused. */
export interface BackgroundRunClient {
  listBackgroundRuns(filter?: RunFilter): Promise<AgentRunList>
  listConversationBackgroundRuns(conversationId: string): Promise<AgentRun[]>
  getBackgroundRun(runId: string): Promise<AgentRun>
  listBackgroundRunEvents(
    runId: string,
    range?: EventRange,
    signal?: AbortSignal,
  ): Promise<AgentRunEventPage>
  steerBackgroundRun(runId: string, body: SteerRequest): Promise<AgentRun>
  stopBackgroundRun(runId: string, body: Keyed): Promise<AgentRun>
  /** Takes a finished run off the working list. */
  clearBackgroundRun(runId: string, body: Keyed): Promise<AgentRun>
  decideBackgroundRun(runId: string, body: AgentRunDecisionRequest): Promise<AgentRun>
  decideBackgroundRunProposal(
    proposal: { conversationId: string; turnId: string; proposalId: string },
    body: LaunchProposalDecisionRequest,
  ): Promise<AgentRunProposalDecision>
}

export function createBackgroundRunClient({
  runCommand: call,
}: Pick<LoomwellTransport, 'runCommand'>): BackgroundRunClient {
  const onRun = async (
    action: ActionOf<'loomwell_background_run_'>,
    runId: string,
    body?: object,
  ) => parseRun(await call(`loomwell_background_run_${action}`, { runId, body }))

  return {
    listBackgroundRuns: async (filter = {}) =>
      parseRunList(await call('loomwell_background_run_list', { ...filter })),
    listConversationBackgroundRuns: async (conversationId) =>
      parseRuns(await call('loomwell_background_run_conversation', { conversationId })),
    getBackgroundRun: (runId) => onRun('get', runId),
    async listBackgroundRunEvents(runId, { afterSeq = 0, highWater, limit } = {}, signal) {
      const args = { runId, afterSeq, highWater, limit: limit ?? MAX_PAGE_EVENTS }
      return parseEventPage(await call('loomwell_background_run_events', args, signal))
    },
    steerBackgroundRun: (runId, body) => onRun('steer', runId, body),
    stopBackgroundRun: (runId, body) => onRun('stop', runId, body),
    clearBackgroundRun: (runId, body) => onRun('clear', runId, body),
    decideBackgroundRun: (runId, body) => onRun('decision', runId, body),
    decideBackgroundRunProposal: async (proposal, body) =>
      parseProposalDecisionResponse(
        await call('loomwell_background_run_proposal_decision', { ...proposal, body }),
      ),
  }
}
