import type { WikiLinkClick } from '@renderer/features/markdown'
import type { WorkflowProtocol } from '@renderer/services/loomwell/workflows/workspaceApi'
import type { InboxNotification, ReviewTarget } from '../list/notification'
import { ConversationPreview } from './ConversationPreview'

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
  if (run?.review) return { kind: 'review', notificationId, target: run.review }
  if (run?.hasResult) return { kind: 'result', notificationId, runId: run.id }
  if (run || documentPath || !conversationId) return null
  return { kind: 'conversation', notificationId, conversationId }
}

interface InboxPreviewProps {
  previewed: Previewed
  protocol: WorkflowProtocol
  onClose: () => void
  onOpenRun: (runId: string) => void
  onWikiLinkClick: WikiLinkClick
}

export function InboxPreview({ previewed, onClose, onWikiLinkClick }: InboxPreviewProps) {
  if (previewed.kind === 'conversation')
    return <ConversationPreview {...{ ...previewed, onClose, onWikiLinkClick }} />
  return null
}
