import { useCallback, useMemo, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { useStore } from 'zustand'
import { useAuthSessionController } from '@renderer/features/signIn'
import { createDrafts } from '@renderer/services/drafts/createDrafts'
import { writingFieldOf } from '@renderer/services/drafts/writingField'
import { createConnection } from '@renderer/services/session/connection'
import { type PagePlatform, usePlatform } from '@renderer/services/session/platform'
import { useOfflineAwareError, useOnlineStatus } from '@renderer/services/useOnlineStatus'
import type { WindowStatus } from '@renderer/services/windowStatus'
import { createWorkspace, type Workspace } from '../workspace'

/** Who is signed in to what in this window, and what they have open there. */
export function useWindowSession(isMainWindow: boolean) {
  const platform = usePlatform()
  const navigate = useNavigate()
  const { search } = useLocation()
  const workspace = useWorkspace(platform, isMainWindow)
  const { documentReader, enter, status } = workspace

  const { pending, error } = useStore(status.store)
  const setAppError = useCallback(
    (message: string) => void (message ? status.showError(message) : status.clearError()),
    [status],
  )
  const changeError = useCallback(
    (change: (current: string) => string) => setAppError(change(status.store.getState().error)),
    [setAppError, status],
  )

  const [isSigningIn, setIsSigningIn] = useState(false)
  const auth = useAuthSessionController({
    navigate,
    locationSearch: search,
    setBusy: setIsSigningIn,
    setAppError,
    onSessionChange: enter,
    onBaseUrlEditing() {
      documentReader.resetDocumentReader()
      navigate('/', { replace: true })
    },
  })

  const appBusy = isSigningIn || pending > 0
  const shownError = useOfflineAwareError(error, useOnlineStatus(), changeError)
  const windowStatus = useMemo(
    (): WindowStatus => ({ appBusy, error: shownError, setAppError }),
    [appBusy, shownError, setAppError],
  )

  return { workspace, auth, connection: useStore(workspace.connection), status: windowStatus }
}

/** The controllers of this window, made once. */
function useWorkspace(platform: PagePlatform, isMainWindow: boolean): Workspace {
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
