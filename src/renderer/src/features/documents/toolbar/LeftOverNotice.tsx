import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import type { SaveSession } from '../saving/saveSessionTypes'
import { DocumentNotice } from './DocumentNotice'

/** Offers the text of an earlier visit, which is written only when somebody wants it. */
export function LeftOverNotice({ session }: { session: SaveSession }) {
  const isOffered = useStore(
    session.store,
    // One question at a time.
    ({ leftOver, resolve }) => !resolve && leftOver.some(({ isWanted }) => !isWanted),
  )
  if (!isOffered) return null
  return (
    <DocumentNotice text="You have unsaved changes from a previous session.">
      <Button variant="ghost" onClick={session.discardLeftOver}>
        Discard
      </Button>
      <Button onClick={session.restoreLeftOver}>Restore</Button>
    </DocumentNotice>
  )
}
