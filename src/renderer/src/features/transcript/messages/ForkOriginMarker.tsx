/*
 * Renders the line that names the parent of a forked chat. With a parent id the title is a link
 * button that hands this id to onOpenParent; with null it is plain bold text, as there is nothing
 * to open.
 */
import { Button } from '@renderer/kit/controls/Button'
import type { ForkOrigin } from './forkOrigin'
import './ForkOriginMarker.css'

interface ForkOriginMarkerProps extends Pick<ForkOrigin, 'parentConversationId' | 'parentTitle'> {
  onOpenParent: (conversationId: string) => void
}

/** Says, after the last copied answer, from which conversation the chat was forked. */
export const ForkOriginMarker = ({
  parentConversationId,
  parentTitle,
  onOpenParent,
}: ForkOriginMarkerProps) => (
  <p className="fork-origin" role="note" aria-label="Fork origin">
    Forked from{' '}
    {parentConversationId ? (
      <Button variant="link" onClick={() => onOpenParent(parentConversationId)}>
        {parentTitle}
      </Button>
    ) : (
      <b>{parentTitle}</b>
    )}
  </p>
)
