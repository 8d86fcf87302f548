/*
 * Gives the window's place a recipe for building its workspace, then follows the place's store,
 * which yields the workspace once there is one. The recipe ties connections, drafts and the
 * opening of windows to the platform. Without a bridge, drafts fall back to a keeper over tab and
 * browser storage. Connections and `createDrafts` receive the same keeper, so both work on the
 * same drafts.
 */
import { useLayoutEffect } from 'react'
import { useStore } from 'zustand'
import { forgetSearchWithDeployments } from '@renderer/features/documents'
import { localValues, sessionValues } from '@renderer/kit/lib/storedValues'
import { useNavigate } from '@renderer/kit/router/Router'
import { createDrafts } from '@renderer/services/drafts/createDrafts'
import { createTabDraftKeeper } from '@renderer/services/drafts/tabDrafts'
import { createConnection } from '@renderer/services/session/createConnection'
import { type PagePlatform, usePlatform } from '@renderer/services/session/platform'
import { useIsMainWindow } from '@renderer/services/session/windowBootstrap'
import { createWorkspace, type Workspace } from '../workspace'
import { useWorkspacePlace } from '../workspacePlace'

/** The controllers of this window, made once. Null in the very first drawing, which nobody sees. */
export function useWorkspace(): Workspace | null {
  const place = useWorkspacePlace()
  const platform = usePlatform()
  const navigate = useNavigate()
  const isMainWindow = useIsMainWindow()

  // A layout effect runs before the browser paints, and so does a redraw that it causes. With a
  // plain effect the empty first drawing could be seen.
  useLayoutEffect(() => {
    place.fill(() => {
      forgetSearchWithDeployments(platform.roster)
      const drafts =
        platform.bridge?.drafts ??
        createTabDraftKeeper({ tab: sessionValues, browser: localValues, clock: platform.clock })
      return createWorkspace({
        connect: (session) => createConnection(session, { ...platform, drafts }),
        bridge: platform.bridge,
        status: place.status,
        drafts: createDrafts({ keeper: drafts }),
        // Only the main window may open further ones.
        openDocumentWindow: isMainWindow ? documentWindowOpener(platform) : undefined,
        openExternal: platform.bridge?.openExternal,
        hasLists: isMainWindow,
        navigate,
      })
    })
  }, [place, platform, navigate, isMainWindow])

  return useStore(place.store)
}

/**
 * Undefined without a bridge, so a web page has no opener. A failure is only logged, as the caller
 * gets no promise back.
 */
const documentWindowOpener = ({ bridge }: PagePlatform) =>
  bridge &&
  ((path: string) => {
    bridge.documentWindow
      .open(path)
      .catch((error: unknown) => console.error('Unable to open document window.', error))
  })
