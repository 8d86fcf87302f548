/*
 * Shows a notice while the save session holds an unresolved conflict, with two ways out that both
 * go through the session. Once the store has no `resolve` left, the notice goes away.
 */
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import type { SaveSession } from '../saving/saveSessionTypes'
import { DocumentNotice } from '../toolbar/DocumentNotice'

/** Somebody else has changed the same lines. What they did elsewhere in the deck is kept either way. */
export function DeckConflict({ session }: { session: SaveSession }) {
  const hasConflict = useStore(session.store, ({ resolve }) => resolve !== null)
  return hasConflict && <ConflictNotice session={session} />
}

/**
 * A component of its own, so that useFocusReturn is mounted only as long as the notice is. An
 * error from resolving replaces the usual text.
 */
function ConflictNotice({ session }: { session: SaveSession }) {
  const { isResolving, resolveError } = useStore(session.store)
  useFocusReturn()
  return (
    <DocumentNotice isUrgent text={resolveError || 'This deck changed elsewhere.'}>
      <Button variant="ghost" waiting={isResolving} onClick={() => void session.loadLatest()}>
        Load latest
      </Button>
      <Button loading={isResolving} onClick={() => void session.keepMine()}>
        Keep mine
      </Button>
    </DocumentNotice>
  )
}
