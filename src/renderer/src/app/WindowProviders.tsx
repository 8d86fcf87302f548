import type { ReactNode } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { isOnThisMachine } from '@shared/loomwellProtocol'
import { BrandingProvider } from '@renderer/features/branding'
import { type Auth, AuthProvider } from '@renderer/features/signIn'
import { type Connection, ConnectionContext } from '@renderer/services/session/connection'
import { NearbyDeploymentContext } from '@renderer/services/workspace/useOnlineStatus'
import { type WindowStatus, WindowStatusProvider } from '@renderer/services/workspace/windowStatus'
import { type WorkspacePlace, WorkspacePlaceProvider } from './workspacePlace'

interface WindowProvidersProps {
  place: WorkspacePlace
  status: WindowStatus
  auth: Auth
  children: ReactNode
}

const noConnection = createStore<Connection | null>()(() => null)

/** Hands on what every screen of the window may need, the one for signing in among them. */
export function WindowProviders({ place, status, auth, children }: WindowProvidersProps) {
  const workspace = useStore(place.store)
  const connection = useStore(workspace?.connection ?? noConnection)
  const isNearby =
    auth.appConnectionStatus?.state === 'connected' &&
    auth.session !== null &&
    isOnThisMachine(auth.session.apiBase)
  return (
    <WorkspacePlaceProvider value={place}>
      <ConnectionContext value={connection}>
        <NearbyDeploymentContext value={isNearby}>
          <WindowStatusProvider value={status}>
            <AuthProvider value={auth}>
              <BrandingProvider baseUrl={auth.configuredBaseUrl}>{children}</BrandingProvider>
            </AuthProvider>
          </WindowStatusProvider>
        </NearbyDeploymentContext>
      </ConnectionContext>
    </WorkspacePlaceProvider>
  )
}
