import { RefreshCw } from 'lucide-react'
import { useRef } from 'react'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Button } from '@renderer/kit/controls/Button'
import { PanelHeader } from '@renderer/kit/controls/PanelHeader'
import { PanelTool } from '@renderer/kit/controls/PanelTool'
import { InvalidAnswerError } from '@renderer/services/loomwell/invalidAnswer'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { WorkflowReview } from '@renderer/services/loomwell/workflows/runRecords'
import { useResource } from '@renderer/services/reading/useResource'
import '../workflowRuns.css'
import { OpenReview } from './OpenReview'
import type { ReviewedStep, ReviewPanelProps } from './reviewedStep'

const POLL_MS = 2000
const MOVING = ['queued', 'running', 'waiting_for_human', 'needs_attention']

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

/** Where a person says how a workflow run goes on. Show another step under another key. */
export function WorkflowReviewPanel(props: ReviewPanelProps) {
  const { api, step, onClose, onOpenRun } = props
  const wasSeen = useRef(false)
  const resource = useResource(
    async (signal) => {
      const review = admitReview(await api.review(step.runId, step, signal), step, wasSeen.current)
      wasSeen.current = true
      return review
    },
    { pollMs: ({ status }) => (MOVING.includes(status) ? POLL_MS : null) },
  )
  const { data: review, error, loading, refresh } = resource
  return (
    <section className="review-panel" aria-label="Workflow review">
      <PanelHeader
        title={review?.title || 'Workflow review'}
        close={{ label: 'Close review', onClick: onClose }}
      >
        {onOpenRun && (
          <Button variant="link" onClick={onOpenRun}>
            Open Run
          </Button>
        )}
        <PanelTool label="Refresh review" onClick={() => void refresh()}>
          <RefreshCw />
        </PanelTool>
      </PanelHeader>
      {loading && (
        <p className="workflow-note review-note" role="status">
          Loading review…
        </p>
      )}
      {error && (
        <ReadFailure
          text={formatLoomwellError(error)}
          retry="Retry review"
          onRetry={() => void refresh()}
        />
      )}
      {review && (
        <OpenReview
          {...props}
          key={review.records[0]?.wait_seq ?? 'none'}
          review={review}
          isConfirmed={!error}
          refresh={refresh}
        />
      )}
    </section>
  )
}
