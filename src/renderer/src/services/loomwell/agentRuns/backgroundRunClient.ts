/*
 * Offers the operations on background runs as typed methods over a transport that runs named
 * commands. Each method sends its arguments under a short command name and passes the answer
 * through a parser from answers.ts, so an unsound answer rejects the promise. The client keeps no
 * state of its own between calls.
 */
import { commandsOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'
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

/**
 * The approval, tool call and action hash carry the same names as in a run's "approval" event,
 * whose `policy_generation` corresponds to the expected one here.
 */
interface AgentRunDecisionRequest extends Keyed {
  decision: 'allow' | 'deny'
  approval_id: string
  tool_call_id: string
  action_hash: string
  expected_policy_generation: number
  /** Comes from the exact review of a change to the knowledge store. */
  native_knowledge_binding?: unknown
}

/**
 * Names no proposal, since its three ids travel beside the body.
 */
interface LaunchProposalDecisionRequest extends Keyed {
  decision: 'allow' | 'deny'
  expected_policy_generation: number
}

interface RunFilter {
  status?: string
  conversationId?: string
  cursor?: string
}

/**
 * `afterSeq` is exclusive: 3 asks for events from 4 on. `highWater` is the upper end of the range.
 */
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
  /**
   * Unlike the other decision, this one may answer without any run, because a proposal does not
   * have to lead to one.
   */
  decideBackgroundRunProposal(
    proposal: { conversationId: string; turnId: string; proposalId: string },
    body: LaunchProposalDecisionRequest,
  ): Promise<AgentRunProposalDecision>
}

export function createBackgroundRunClient({
  runCommand,
}: Pick<LoomwellTransport, 'runCommand'>): BackgroundRunClient {
  // The short names below complete this prefix, so "list" stands for loomwell_background_run_list.
  // They have to agree with the keys in browserCommands.ts, which throws for a name it does not
  // have.
  const ask = commandsOf(runCommand, 'loomwell_background_run_')

  return {
    listBackgroundRuns: async (filter = {}) => parseRunList(await ask('list', { ...filter })),
    listConversationBackgroundRuns: async (conversationId) =>
      parseRuns(await ask('conversation', { conversationId })),
    getBackgroundRun: async (runId) => parseRun(await ask('get', { runId })),
    // Events are numbered from 1, so the default of 0 reads from the start. Without a limit it
    // asks for 1000, the most that the page check admits; a larger limit from the caller is passed
    // on as it is. Of all the methods, this one alone takes a signal.
    async listBackgroundRunEvents(runId, { afterSeq = 0, highWater, limit } = {}, signal) {
      const args = { runId, afterSeq, highWater, limit: limit ?? MAX_PAGE_EVENTS }
      return parseEventPage(await ask('events', args, signal))
    },
    steerBackgroundRun: async (runId, body) => parseRun(await ask('steer', { runId, body })),
    stopBackgroundRun: async (runId, body) => parseRun(await ask('stop', { runId, body })),
    clearBackgroundRun: async (runId, body) => parseRun(await ask('clear', { runId, body })),
    decideBackgroundRun: async (runId, body) => parseRun(await ask('decision', { runId, body })),
    decideBackgroundRunProposal: async (proposal, body) =>
      parseProposalDecisionResponse(await ask('proposal_decision', { ...proposal, body })),
  }
}
