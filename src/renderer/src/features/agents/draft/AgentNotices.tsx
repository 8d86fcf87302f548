/*
 * Tells what the catalogue's store says of the last change, and counts the drafts whose commit
 * failed. An error takes the place of a notice, while the count stands on its own below either of
 * them.
 */
import { counted } from '@shared/text/counted'
import { CircleAlert } from 'lucide-react'
import { useStore } from 'zustand'
import type { AgentCatalogue } from '../catalogue/createAgentCatalogue'
import type { DraftReview } from './AgentDraftPanel'

interface AgentNoticesProps {
  catalogue: AgentCatalogue
  reviews: readonly DraftReview[] | null
}

/** What became of the last change, and which commits have to be repaired. */
export function AgentNotices({ catalogue, reviews }: AgentNoticesProps) {
  const error = useStore(catalogue.store, (state) => state.error)
  const notice = useStore(catalogue.store, (state) => state.notice)
  // Counts as zero while the reviews are unknown, so no failure is claimed too early.
  const failed = reviews?.filter(({ hasFailed }) => hasFailed).length ?? 0
  // Without this, an empty box would be left in the page.
  if (!error && !notice && failed === 0) return null
  return (
    <div className="agent-notices">
      {error ? (
        <p className="agent-notice--error" role="alert">
          <CircleAlert aria-hidden="true" />
          {error}
        </p>
      ) : (
        notice && <p role="status">{notice}</p>
      )}
      {failed > 0 && (
        <p role="status">
          Repair status: {counted(failed, 'commit')} failed. Fix the retained draft and retry
          Commit.
        </p>
      )}
    </div>
  )
}
