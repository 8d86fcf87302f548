import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Spinner } from '@renderer/kit/controls/Spinner'
import './WorkflowFeedback.css'

interface WorkflowFeedbackProps {
  /** Empty while all is well. */
  error: string
  /** There is nothing to show yet. */
  loading: boolean
  /** What is on screen is the last that was heard. */
  stale?: boolean
  /** "danger" where somebody has done something in vain. */
  tone?: 'danger'
  retry(): void
}

/** Says that something is on its way, or what went wrong with it. */
export const WorkflowFeedback = ({ error, loading, stale, tone, retry }: WorkflowFeedbackProps) => (
  <>
    {loading && (
      <p className="workflow-loading" role="status">
        <Spinner />
        Loading workflows…
      </p>
    )}
    {error && (
      <ReadFailure
        text={`${stale ? 'Live updates disconnected. Showing the last confirmed state. ' : ''}${error}`}
        tone={tone}
        onRetry={retry}
      />
    )}
  </>
)
