/*
 * Decides what a notification opens beside the list and renders the matching panel. previewOf
 * reduces a notification to a tagged value, and InboxPreview switches on its kind, handing the
 * remaining callbacks through to the conversation, result or review panel.
 */
import { useMemo, useState } from 'react'
import type { WikiLinkClick } from '@renderer/features/markdown'
import { WorkflowReviewPanel } from '@renderer/features/workflowRuns'
import {
  type WorkflowProtocol,
  createWorkflowWorkspaceApi,
} from '@renderer/services/loomwell/workflows/workspaceApi'
import type { Connection } from '@renderer/services/session/connection'
import type { InboxNotification, ReviewTarget } from '../notification'
import { ConversationPreview } from './ConversationPreview'
import { PreviewPanel } from './PreviewPanel'
import { ResultPreview } from './ResultPreview'

/** What stands beside the list, and the notification that has led there. */
export type Previewed = { notificationId: string | null } & (
  | { kind: 'conversation'; conversationId: string }
  | { kind: 'result'; runId: string }
  | { kind: 'review'; target: ReviewTarget }
)

/** Null for what opens somewhere else. */
export function previewOf({
  id: notificationId,
  run,
  documentPath,
  conversationId,
}: InboxNotification): Previewed | null {
  // The order matters: a run that has both a review and a result opens the review.
  if (run?.review) return { kind: 'review', notificationId, target: run.review }
  if (run?.hasResult) return { kind: 'result', notificationId, runId: run.id }
  // A run with neither, or a notification with a document path, gets null even if it also names a
  // conversation.
  if (run || documentPath || !conversationId) return null
  return { kind: 'conversation', notificationId, conversationId }
}

interface InboxPreviewProps {
  previewed: Previewed
  connection: Connection
  protocol: WorkflowProtocol
  onClose: () => void
  onOpenRun: (runId: string) => void
  onWikiLinkClick: WikiLinkClick
}

export function InboxPreview({ previewed, connection, protocol, ...actions }: InboxPreviewProps) {
  switch (previewed.kind) {
    case 'conversation':
      return <ConversationPreview conversationId={previewed.conversationId} {...actions} />
    case 'result':
      // Another run gets a new mount, so a reply, an error or a fork key of the previous run is
      // not carried over.
      return <ResultPreview key={previewed.runId} {...previewed} {...{ connection }} {...actions} />
    case 'review':
      // The target is an object, so its serialized content serves as the key. An equal target
      // parsed anew keeps the panel as it is, while another step or wait sequence remounts it and
      // resets isCurrentWanted.
      return (
        <ReviewPreview
          key={JSON.stringify(previewed.target)}
          {...previewed}
          {...{ connection, protocol }}
          {...actions}
        />
      )
  }
}

interface ReviewPreviewProps {
  connection: Connection
  protocol: WorkflowProtocol
  target: ReviewTarget
  onClose: () => void
  onOpenRun: (runId: string) => void
}

/** A workflow waits for the person's answer. */
function ReviewPreview(props: ReviewPreviewProps) {
  const { connection, protocol, target, onClose, onOpenRun } = props
  const { runId } = target
  // Goes from false to true and stays there for this mount. The panel then gets the bare run id,
  // which stands for the step waiting now, and its changed key discards the state of the step
  // first asked about.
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
