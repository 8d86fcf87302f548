import type { ReactNode } from 'react'
import { WorkflowFeedback } from '../WorkflowFeedback'
import './WaitingWorkflow.css'
import './WorkflowPanels.css'

interface WaitingWorkflowProps {
  /** The way back. */
  back: ReactNode
  /** Why it is not there yet; empty while all is well. */
  error: string
  loading: boolean
  retry(): void
}

/** The shape of a workflow or a run until its steps are known. */
export const WaitingWorkflow = ({ back, ...feedback }: WaitingWorkflowProps) => (
  <div className="workflow-panels">
    <section className="workflow-page waiting-workflow" aria-busy={feedback.loading}>
      <header>
        {back}
        <WorkflowFeedback {...feedback} />
      </header>
      {feedback.loading && (
        <div aria-hidden="true">
          <i />
          <i />
          <i />
        </div>
      )}
    </section>
  </div>
)
