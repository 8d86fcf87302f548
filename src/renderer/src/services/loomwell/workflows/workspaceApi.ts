import { flag, having, wholeNumber, type Checked } from '@shared/json/checks'
import { encodeSegment, formQuery } from '@shared/loomwellProtocol'
import { admit } from '../invalidAnswer'
import type { LoomwellTransport } from '../transport'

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

export type WorkflowWorkspaceApi = ReturnType<typeof createWorkflowWorkspaceApi>

/** Runs of workflows, and what they ask of people. */
export const createWorkflowWorkspaceApi = (
  { fetchLoomwellJson }: Pick<LoomwellTransport, 'fetchLoomwellJson'>,
  protocol: WorkflowProtocol,
) => ({
  /** What a run asks at the step where it waits for a person. */
  async review(runId: string, { nodeId, waitSeq }: ReviewQuery = {}, signal?: AbortSignal) {
    const query = formQuery({ protocol, node_id: nodeId, wait_seq: waitSeq })
    const path = `/workflow-runs/${encodeSegment(runId)}/review${query}`
    return admit(await fetchLoomwellJson(path, { signal }), isReview)
  },
})
