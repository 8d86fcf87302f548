import { createStore } from 'zustand/vanilla'
import type { DocumentPermissions } from '@renderer/services/loomwell/knowledge/documentAccess'
import type { Connection } from '@renderer/services/session/connection'

export interface OpenedAccess {
  connection: Connection
  path: string
  title: string
  /** As somebody has read them already. */
  rules?: DocumentPermissions
  /** Called after each change. */
  onChanged?(): void
}

/** The document whose access rules the window shows. */
export const openedAccess = createStore<OpenedAccess | null>()(() => null)

/**
 * Shows who may open and change a document. The dialog belongs to the window: a page reads its document
 * again when access changes, and must not take the dialog away with it.
 */
export const showDocumentAccess = (opened: OpenedAccess) => openedAccess.setState(opened, true)

export const closeDocumentAccess = () => openedAccess.setState(null, true)
