/*
 * Connects the openedAccess store with the lazily loaded dialog: whatever is put there is drawn,
 * and null draws nothing.
 */
import type { PropsWithChildren } from 'react'
import { useStore } from 'zustand'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { lazyPage } from '@renderer/services/workspace/lazyPage'
import { useConnection } from '@renderer/services/session/connection'
import { closeDocumentAccess, openedAccess } from './openedAccess'

const Frame = ({ children }: PropsWithChildren) => (
  <AppModal ariaLabel="Access" onClose={closeDocumentAccess}>
    {children}
  </AppModal>
)
const DocumentAccessDialog = lazyPage(
  async () => (await import('./DocumentAccessDialog')).DocumentAccessDialog,
  Frame,
)

/** Draws the access rules that somebody wants to see; mounted once, at the root of the workspace. */
export function DocumentAccessLayer() {
  const connection = useConnection()
  const opened = useStore(openedAccess)
  // Rules opened under another connection are not drawn, since their path belongs to that one.
  if (!opened || opened.connection !== connection) return null
  // Another path mounts a new dialog, so no pending change or error carries over.
  return <DocumentAccessDialog key={opened.path} {...opened} />
}
