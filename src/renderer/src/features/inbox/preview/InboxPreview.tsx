import type { WikiLinkClick } from '@renderer/features/markdown'
import type { WorkflowProtocol } from '@renderer/services/loomwell/workflows/workspaceApi'
import type { Connection } from '@renderer/services/session/connection'
import type { InboxNotification, ReviewTarget } from '../notification'
import { ConversationPreview } from './ConversationPreview'
import { ResultPreview } from './ResultPreview'
import { ReviewPreview } from './ReviewPreview'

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
      return <ResultPreview key={previewed.runId} {...previewed} {...{ connection }} {...actions} />
    case 'review':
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
