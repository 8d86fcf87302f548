import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'

/** Which step of a run is to be reviewed. Without more than the run, it is the one that waits now. */
export interface ReviewedStep {
  runId: string
  nodeId?: string
  waitSeq?: number
  /** The run's state when the person was asked. */
  noticeGeneration?: number
}

export interface ReviewPanelProps {
  api: Pick<WorkflowWorkspaceApi, 'review' | 'respondReview'>
  step: ReviewedStep
  onClose: () => void
  onOpenRun?: () => void
  /** Leads from a step that is over to the one that waits now. */
  onOpenCurrentReview?: () => void
  /** A response was taken. */
  onChanged?: () => void
}
