import { useState } from 'react'
import { useNavigate } from 'react-router'
import { createDrafts } from '@renderer/services/drafts/createDrafts'
import { writingFieldOf } from '@renderer/services/drafts/writingField'
import { createConnection } from '@renderer/services/session/connection'
import type { PagePlatform } from '@renderer/services/session/platform'
import { createWorkspace, type Workspace } from '../workspace'

/** The controllers of this window, made once. */
export function useWorkspace(platform: PagePlatform, isMainWindow: boolean): Workspace {
  const navigate = useNavigate()
  const [workspace] = useState(() =>
    createWorkspace({
      connect: (session) => createConnection(session, platform),
      bridge: platform.bridge,
      drafts: createDrafts({
        keeper: platform.drafts,
        field: writingFieldOf(document),
      }),
      // Only the main window may open further ones.
      openDocumentWindow: isMainWindow ? documentWindowOpener(platform) : undefined,
      openExternal: platform.bridge?.openExternal,
      hasLists: isMainWindow,
      navigate: (path) => void navigate(path),
    }),
  )
  return workspace
}

const documentWindowOpener = ({ bridge }: PagePlatform) =>
  bridge &&
  ((path: string) => {
    bridge.documentWindow
      .open(path)
      .catch((error: unknown) => console.error('Unable to open document window.', error))
  })
