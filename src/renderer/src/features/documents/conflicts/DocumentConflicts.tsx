import { useStore } from 'zustand'
import type { SaveSession } from '../saving/saveSessionTypes'
import { OpenConflictsBadge } from './OpenConflictsBadge'
import { ResolveConflictPanel } from './ResolveConflictPanel'

interface DocumentConflictsProps {
  session: SaveSession
  /** People know the document as a page, not by its text. */
  isPage?: boolean
}

/** Stands above the text of a document that several people changed at once. */
export function DocumentConflicts({ session, isPage = false }: DocumentConflictsProps) {
  const { resolve, conflicts, isResolving, resolveError } = useStore(session.store)
  if (!resolve) {
    return (
      <OpenConflictsBadge
        conflicts={conflicts}
        onOpen={(conflict) => void session.openConflict(conflict)}
      />
    )
  }
  return (
    <ResolveConflictPanel
      // What was chosen or typed belongs to this merge alone.
      key={resolve.mergedContent}
      tier={resolve.tier}
      mergedContent={resolve.mergedContent}
      joinedText={resolve.joinedText}
      onJoin={session.keepJoined}
      resolving={isResolving}
      error={resolveError}
      onResolve={(content) => void session.resolveConflict(content)}
      onLoadLatest={() => void session.loadLatest()}
      onKeepMine={isPage && resolve.tier === 'text' ? () => void session.keepMine() : undefined}
    />
  )
}
