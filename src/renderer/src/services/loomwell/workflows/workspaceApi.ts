import { flag, having, wholeNumber, type Checked } from '@shared/json/checks'
import { encodeSegment, formQuery } from '@shared/loomwellProtocol'
import { admit } from '../invalidAnswer'
import type { LoomwellTransport } from '../transport'
import { isWorkflow, type Workflow } from './workflow'

/** 3 where the deployment triggers workflows by it. */
export type WorkflowProtocol = 2 | 3

const isReview = having({
  /** The run waits for this person's answer now. */
  actionable: flag,
  /** Rises with every change of the run's state. */
  state_generation: wholeNumber(),
})
export type WorkflowReview = Checked<typeof isReview>

interface ReviewQuery {
  nodeId?: string
  /** Which of the step's waits is meant. */
  waitSeq?: number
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
  async review(runId: string, { nodeId, waitSeq }: ReviewQuery = {}, signal?: AbortSignal) {
    const query = formQuery({ protocol, node_id: nodeId, wait_seq: waitSeq })
    const path = `/workflow-runs/${encodeSegment(runId)}/review${query}`
    return admit(await fetchLoomwellJson(path, { signal }), isReview)
  },
})
