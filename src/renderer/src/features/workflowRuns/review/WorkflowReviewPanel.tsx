/*
 * Reads the review of one step again and again while the panel is open, and hands it to
 * OpenReview. reviewReads supplies both the loading, which rejects a review of another step or
 * wait, and the polling, which ends with the run. After a failed reading a review already held
 * stays visible, but counts as unconfirmed and cannot be answered. OpenReview is keyed by the
 * latest wait, so a new wait starts with fresh answer state.
 */
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Button } from '@renderer/kit/controls/Button'
import { PanelHeader } from '@renderer/kit/controls/PanelHeader'
import { PanelTool } from '@renderer/kit/controls/PanelTool'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useResource } from '@renderer/services/reading/useResource'
import '../workflowRuns.css'
import { OpenReview } from './OpenReview'
import type { ReviewPanelProps } from './reviewedStep'
import { reviewReads } from './reviewReads'

/** Where a person says how a workflow run goes on. Show another step under another key. */
export function WorkflowReviewPanel(props: ReviewPanelProps) {
  const { api, step, onClose, onOpenRun } = props
  // Kept for the life of the panel, because its closure remembers whether the review was seen. It
  // stays bound to the first api and step, hence the need for another key per step.
  const [reads] = useState(() => reviewReads(api, step))
  // The same object serves as options, since it also carries pollMs.
  const { data: review, error, loading, refresh } = useResource(reads.load, reads)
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
