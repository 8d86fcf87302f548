import { Button } from '@renderer/kit/controls/Button'
import { Spinner } from '@renderer/kit/controls/Spinner'
import './WorkflowFeedback.css'

interface WorkflowFeedbackProps {
  /** Empty while all is well. */
  error: string
  /** There is nothing to show yet. */
  loading: boolean
  /** What is on screen is the last that was heard. */
  stale?: boolean
  retry(): void
}

/** Says that something is on its way, or what went wrong with it. */
export const WorkflowFeedback = ({ error, loading, stale, retry }: WorkflowFeedbackProps) => (
  <>
    {loading && (
      <p className="workflow-loading" role="status">
        <Spinner />
        Loading workflows…
      </p>
    )}
    {error && (
      <div className="workflow-error" role="alert">
        <p>
          {stale && 'Live updates disconnected. Showing the last confirmed state. '}
          {error}
        </p>
        <Button onClick={retry}>Retry</Button>
      </div>
    )}
  </>
)
