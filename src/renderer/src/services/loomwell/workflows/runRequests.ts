import { filledText, flag, having, nullable, text, wholeNumber } from '@shared/json/checks'
import { encodeSegment, formQuery } from '@shared/loomwellProtocol'
import { admit, admitRows } from '../invalidAnswer'
import { isNotOffered, LoomwellHttpError, type LoomwellTransport } from '../transport'
import { isWorkflowGraph } from './graph'
import {
  isNodeAttempt,
  isWorkflowResult,
  isWorkflowReview,
  isWorkflowRun,
  isWorkflowRunEvent,
  type WorkflowResult,
  type WorkflowReviewResponse,
  type WorkflowRun,
  withReadableRecords,
  withReadableSteps,
  withReadableWork,
} from './runRecords'
import type { WorkflowProtocol } from './workflowRequests'

interface ReviewQuery {
  nodeId?: string
  /** Which of the step's waits is meant. */
  waitSeq?: number
  /** Reads the records before this one. */
  beforeSeq?: number
}

interface RunQuery {
  /** All workflows without it. */
  workflowId?: string
  before?: string | null
  search?: string
  /** "all" leaves none out. */
  status?: string
}

export interface WorkflowRunPage {
  /** The newest first. */
  runs: WorkflowRun[]
  next_cursor: string | null
}

/** What a person tells a run. */
export type WorkflowRunAction = 'stop' | 'continue' | 'review-choice' | 'retry'

export interface WorkflowRunCommand {
  expected_state_generation: number
  /** The same for every try. */
  idempotency_key: string
  choice?: string
  action_replay_confirmed?: boolean
}

const hasConversationId = having({ conversation_id: filledText })
const hasRuns = having({ runs: Array.isArray }, { next_cursor: nullable(text) })
const hasGraph = having({ graph: isWorkflowGraph })
const hasEvents = having(
  { events: Array.isArray, next_seq: wholeNumber() },
  { has_more: flag, high_water: nullable(wholeNumber()) },
)
const isThread = having(
  { workflow_run_id: text, node_id: text, attempts: Array.isArray },
  { next_before_attempt: nullable(wholeNumber()) },
)

/** Whether an older deployment does not know the request. When a record is gone, its 404 has words of its own. */
export const isUnknownHere = (failure: unknown): boolean =>
  isNotOffered(failure) && (failure.httpStatus !== 404 || failure.detail === 'Not Found')

/** Runs of workflows, and what these ask of people. Older deployments know no protocol. */
export const runRequests = (
  { fetchLoomwellJson }: Pick<LoomwellTransport, 'fetchLoomwellJson'>,
  protocol?: WorkflowProtocol,
) => {
  const named = formQuery({ protocol })
  return {
    async runs(
      { workflowId, before, search, status }: RunQuery,
      signal?: AbortSignal,
    ): Promise<WorkflowRunPage> {
      const query = formQuery({
        protocol,
        limit: 50,
        workflow_id: workflowId,
        before,
        search: search || undefined,
        run_status: status === 'all' ? undefined : status,
      })
      const page = admit(await fetchLoomwellJson(`/workflow-runs${query}`, { signal }), hasRuns)
      return {
        runs: admitRows(page.runs, isWorkflowRun),
        next_cursor: page.next_cursor ?? null,
      }
    },

    async getRun(runId: string, signal?: AbortSignal): Promise<WorkflowRun> {
      const path = `/workflow-runs/${encodeSegment(runId)}${named}`
      return admit(await fetchLoomwellJson(path, { signal }), isWorkflowRun)
    },

    /** The graph of the version that runs. */
    async definition(runId: string, signal?: AbortSignal) {
      const path = `/workflow-runs/${encodeSegment(runId)}/definition${named}`
      return admit(await fetchLoomwellJson(path, { signal }), hasGraph).graph
    },

    /** At most 100 entries of the run's log after a number, in order. None is left out. */
    async events(runId: string, after = 0, highWater?: number, signal?: AbortSignal) {
      const query = formQuery({ protocol, after_seq: after, limit: 100, high_water: highWater })
      const path = `/workflow-runs/${encodeSegment(runId)}/events${query}`
      const { events, ...page } = admit(await fetchLoomwellJson(path, { signal }), hasEvents)
      return { ...page, events: admitRows(events, isWorkflowRunEvent) }
    },

    /** Returns the run as it is now; after a "retry" that is the new one. */
    async command(
      runId: string,
      action: WorkflowRunAction,
      jsonBody: WorkflowRunCommand,
    ): Promise<WorkflowRun | null> {
      const path = `/workflow-runs/${encodeSegment(runId)}/${action}${named}`
      const answer = await fetchLoomwellJson(path, { method: 'POST', jsonBody })
      if (action === 'retry') return admit(answer, isWorkflowRun)
      return isWorkflowRun(answer) ? answer : null
    },

    /** What an agent did at its step, the newest tries first. */
    async nodeThread(runId: string, nodeId: string, beforeAttempt?: number, signal?: AbortSignal) {
      const query = formQuery({ protocol, limit: 10, before_attempt: beforeAttempt })
      const path = `/workflow-runs/${encodeSegment(runId)}/nodes/${encodeSegment(nodeId)}/thread${query}`
      try {
        const page = admit(await fetchLoomwellJson(path, { signal }), isThread)
        return {
          ...page,
          attempts: admitRows(page.attempts.map(withReadableWork), isNodeAttempt),
          next_before_attempt: page.next_before_attempt ?? null,
        }
      } catch (failure) {
        if (!isUnknownHere(failure)) throw failure
        throw new LoomwellHttpError(
          'Node threads are not available on this Deployment yet.',
          'not_found',
          404,
        )
      }
    },

    /** What a run asks at the step where it waits for a person. */
    async review(
      runId: string,
      { nodeId, waitSeq, beforeSeq }: ReviewQuery = {},
      signal?: AbortSignal,
    ) {
      const query = formQuery({
        protocol,
        node_id: nodeId,
        before_seq: beforeSeq,
        wait_seq: waitSeq,
      })
      const path = `/workflow-runs/${encodeSegment(runId)}/review${query}`
      return admit(withReadableRecords(await fetchLoomwellJson(path, { signal })), isWorkflowReview)
    },

    /** Returns the step that waits, once for each key. */
    async respondReview(runId: string, jsonBody: WorkflowReviewResponse): Promise<void> {
      const path = `/workflow-runs/${encodeSegment(runId)}/review-response${named}`
      await fetchLoomwellJson(path, { method: 'POST', jsonBody })
    },

    /** Null while a run has brought none, and where the deployment keeps none. */
    async result(runId: string, signal?: AbortSignal): Promise<WorkflowResult | null> {
      const path = `/workflow-runs/${encodeSegment(runId)}/result${named}`
      try {
        return admit(withReadableSteps(await fetchLoomwellJson(path, { signal })), isWorkflowResult)
      } catch (failure) {
        if (isUnknownHere(failure)) return null
        throw failure
      }
    },

    /** Begins a conversation that goes on from the result; the same one for each key. */
    async forkResult(runId: string, idempotency_key: string, signal?: AbortSignal) {
      const path = `/workflow-runs/${encodeSegment(runId)}/result/forks${named}`
      const request = { method: 'POST', jsonBody: { idempotency_key }, signal } as const
      return admit(await fetchLoomwellJson(path, request), hasConversationId).conversation_id
    },
  }
}
