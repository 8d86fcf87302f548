/*
 * Shows the review step a notification points to, and can switch to whichever step of the same run
 * waits now. The workflow API is rebuilt only when the connection or protocol changes.
 */
import { useMemo, useState } from 'react'
import { WorkflowReviewPanel } from '@renderer/features/workflowRuns'
import {
  createWorkflowWorkspaceApi,
  type WorkflowProtocol,
} from '@renderer/services/loomwell/workflows/workspaceApi'
import type { Connection } from '@renderer/services/session/connection'
import type { ReviewTarget } from '../notification'
import { PreviewPanel } from './PreviewPanel'

interface ReviewPreviewProps {
  connection: Connection
  protocol: WorkflowProtocol
  target: ReviewTarget
  onClose: () => void
  onOpenRun: (runId: string) => void
}

/** A workflow waits for the person's answer. */
export function ReviewPreview(props: ReviewPreviewProps) {
  const { connection, protocol, target, onClose, onOpenRun } = props
  const { runId } = target
  // Set by the panel's own callback and not reset during this mount. It cuts the target down to
  // its run id and changes the key, so the review panel starts anew.
  const [isCurrentWanted, setIsCurrentWanted] = useState(false)
  const api = useMemo(
    () => createWorkflowWorkspaceApi(connection.transport, protocol),
    [connection, protocol],
  )
  return (
    <PreviewPanel resizeLabel="Resize Workflow review" onClose={onClose}>
      <WorkflowReviewPanel
        key={isCurrentWanted ? 'current' : 'asked'}
        api={api}
        step={isCurrentWanted ? { runId } : target}
        onClose={onClose}
        onOpenRun={() => onOpenRun(runId)}
        onOpenCurrentReview={() => setIsCurrentWanted(true)}
      />
    </PreviewPanel>
  )
}
