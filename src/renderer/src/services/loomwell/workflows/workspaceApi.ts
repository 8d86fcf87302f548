import { filledText, having } from '@shared/json/checks'
import { encodeSegment, formQuery } from '@shared/loomwellProtocol'
import { admit } from '../invalidAnswer'
import { isNotFound, LoomwellHttpError, type LoomwellTransport } from '../transport'
import {
  isWorkflowResult,
  isWorkflowReview,
  type WorkflowResult,
  type WorkflowReviewResponse,
  withReadableSteps,
} from './runRecords'
import { isWorkflow, type Workflow } from './workflow'

/** 3 where the deployment triggers workflows by it. */
export type WorkflowProtocol = 2 | 3

interface ReviewQuery {
  nodeId?: string
  /** Which of the step's waits is meant. */
  waitSeq?: number
  /** Reads the records before this one. */
  beforeSeq?: number
}

/** Refused when the draft or its source have changed since. */
export interface SaveRequest {
  expected_draft_version: number
  /** The same for every try. */
  idempotency_key: string
  expected_source_revision?: string
  expected_source_hash?: string
}

/** Requests about workflows themselves name only the newer protocol. */
const draftQuery = (protocol: WorkflowProtocol) => (protocol === 3 ? '?protocol=3' : '')

const hasWorkflow = having({ workflow: isWorkflow })
const hasConversationId = having({ conversation_id: filledText })

/** Other refusals by that status have words of their own. */
const hasNoResult = (failure: unknown): boolean =>
  failure instanceof LoomwellHttpError && isNotFound(failure) && failure.detail === 'Not Found'

export type WorkflowWorkspaceApi = ReturnType<typeof createWorkflowWorkspaceApi>

/** Workflows, their runs, and what these ask of people. */
export const createWorkflowWorkspaceApi = (
  { fetchLoomwellJson }: Pick<LoomwellTransport, 'fetchLoomwellJson'>,
  protocol: WorkflowProtocol,
) => ({
  async workflow(id: string, signal?: AbortSignal): Promise<Workflow> {
    const path = `/workflows/${encodeSegment(id)}/workspace${draftQuery(protocol)}`
    return admit(await fetchLoomwellJson(path, { signal }), hasWorkflow).workflow
  },

  /** Makes the draft a version that can run. */
  async save(id: string, jsonBody: SaveRequest): Promise<Workflow> {
    const path = `/workflows/${encodeSegment(id)}/save${draftQuery(protocol)}`
    return admit(await fetchLoomwellJson(path, { method: 'POST', jsonBody }), hasWorkflow).workflow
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
    return admit(await fetchLoomwellJson(path, { signal }), isWorkflowReview)
  },

  /** Returns the step that waits, once for each key. */
  async respondReview(runId: string, jsonBody: WorkflowReviewResponse): Promise<void> {
    const path = `/workflow-runs/${encodeSegment(runId)}/review-response?protocol=${protocol}`
    await fetchLoomwellJson(path, { method: 'POST', jsonBody })
  },

  /** Null while a run has brought none, and where the deployment keeps none. */
  async result(runId: string, signal?: AbortSignal): Promise<WorkflowResult | null> {
    const path = `/workflow-runs/${encodeSegment(runId)}/result?protocol=${protocol}`
    try {
      return admit(withReadableSteps(await fetchLoomwellJson(path, { signal })), isWorkflowResult)
    } catch (failure) {
      if (hasNoResult(failure)) return null
      throw failure
    }
  },

  /** Begins a conversation that goes on from the result; the same one for each key. */
  async forkResult(runId: string, idempotency_key: string, signal?: AbortSignal) {
    const path = `/workflow-runs/${encodeSegment(runId)}/result/forks?protocol=${protocol}`
    const request = { method: 'POST', jsonBody: { idempotency_key }, signal } as const
    return admit(await fetchLoomwellJson(path, request), hasConversationId).conversation_id
  },
})
