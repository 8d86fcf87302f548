import { InvalidAnswerError } from '@renderer/services/loomwell/invalidAnswer'
import type { WorkflowReview } from '@renderer/services/loomwell/workflows/runRecords'
import type { ResourceOptions } from '@renderer/services/reading/useResource'
import { isRunOver } from '../runWording'
import type { ReviewedStep, ReviewPanelProps } from './reviewedStep'

const POLL_MS = 2000

/**
 * Refuses a review that is not the one that the person was asked for. One that they have seen stays, also when the
 * same step waits anew by now.
 */
function admitReview(review: WorkflowReview, step: ReviewedStep, wasSeen: boolean): WorkflowReview {
  const { runId, nodeId, waitSeq, noticeGeneration } = step
  if (review.workflow_run_id !== runId || (nodeId && review.node_id !== nodeId))
    throw new InvalidAnswerError('This review belongs to another step.')
  if (waitSeq !== undefined && review.records[0]?.wait_seq !== waitSeq) {
    const records = review.records.filter(({ wait_seq }) => wait_seq <= waitSeq)
    if (wasSeen && records[0]?.wait_seq === waitSeq)
      return { ...review, records, actionable: false }
    throw new InvalidAnswerError(
      'This review does not match the requested waiting step. Open the Run to see its current state.',
    )
  }
  const isOlder =
    waitSeq === undefined &&
    noticeGeneration !== undefined &&
    review.actionable &&
    review.state_generation !== noticeGeneration
  if (isOlder)
    throw new InvalidAnswerError(
      'This notice refers to an earlier waiting step. Open the Run to review its current state.',
    )
  return review
}

/** How a review is read as long as somebody looks at it. */
export function reviewReads(api: Pick<ReviewPanelProps['api'], 'review'>, step: ReviewedStep) {
  let wasSeen = false
  return {
    async load(signal) {
      const review = admitReview(await api.review(step.runId, step, signal), step, wasSeen)
      wasSeen = true
      return review
    },
    pollMs: (review) => (isRunOver(review) ? null : POLL_MS),
  } satisfies ResourceOptions<WorkflowReview>
}
