import { useContext } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { useStore } from 'zustand'
import { isUnstableRelease } from '@shared/releaseIdentity'
import { BrandingProvider } from '@renderer/features/branding'
import { Toaster } from '@renderer/kit/toasts/Toaster'
import { ChatsProvider, activeChatTitle, activeConversationId } from '@renderer/features/chat'
import { useOnlineStatus } from '@renderer/services/useOnlineStatus'
import { ConnectionContext, type Connection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import { ChatWindowContext, useIsMainWindow } from '@renderer/services/session/windowBootstrap'
import { WorkflowCapabilities } from '@renderer/services/session/workflowCapabilities'
import { WindowStatusProvider } from '@renderer/services/windowStatus'
import { AuthProvider } from '@renderer/features/signIn'
import { AppRouteGate } from './AppRouteGate'
import './AppWorkspace.css'
import { useAutoUpdate } from './hooks/useAutoUpdate'
import { useProgramRequests } from './hooks/useProgramRequests'
import { useWorkflowCapabilities } from './hooks/useWorkflowCapabilities'
import { useWorkspaceDictation } from './hooks/useWorkspaceDictation'
import { useScheduleFireToasts } from './notifications/useScheduleFireToasts'
import type { AppOutletContext } from './outletContext'
import { AppStatusBanners } from './updates/AppStatusBanners'
import { OfflineNotice } from './updates/OfflineNotice'
import { windowScreen } from './windowScreen'

interface AppWorkspaceProps {
  connection: Connection | null
  outletContext: AppOutletContext
  /** Only in a window with a single chat: its person is signed in. */
  isChatWindowReady: boolean
}

/** Lays out the window: one screen, and under it the lines that say how the program is. */
export function AppWorkspace({ connection, outletContext, isChatWindowReady }: AppWorkspaceProps) {
  const { auth, chat, openSettings } = outletContext
  const platform = usePlatform()
  const chatWindow = useContext(ChatWindowContext)
  const isMainWindow = useIsMainWindow()
  const online = useOnlineStatus()
  const { pathname } = useLocation()
  const autoUpdate = useAutoUpdate(platform, isMainWindow)
  const workflows = useWorkflowCapabilities(connection)
  const pendingIntegrationClaim = useProgramRequests(platform.bridge, {
    navigate: useNavigate(),
    openSettings,
  })
  useScheduleFireToasts(isMainWindow ? connection : null, chat)
  useWorkspaceDictation(platform.bridge, isMainWindow)

  const chatTitle = useStore(chat.store, activeChatTitle)
  const shownConversationId = useStore(chat.store, activeConversationId)
  const isChatShown = isChatWindowReady && shownConversationId === chatWindow?.conversationId
  const screen = windowScreen({
    auth,
    isOpeningChat: chatWindow !== null && !isChatShown,
    isRegisterRoute: pathname === '/register',
  })
  const hasBanners = isMainWindow && (screen === 'workspace' || screen === 'register')

  return (
    <div className="app-workspace">
      {isChatShown && <title>{chatTitle || 'Chat'}</title>}
      <ConnectionContext value={connection}>
        <WindowStatusProvider value={outletContext}>
          <AuthProvider value={auth}>
            <ChatsProvider value={chat}>
              <BrandingProvider baseUrl={auth.configuredBaseUrl}>
                <WorkflowCapabilities {...workflows}>
                  <AppRouteGate
                    screen={screen}
                    outletContext={outletContext}
                    pendingIntegrationClaim={pendingIntegrationClaim}
                  />
                </WorkflowCapabilities>
              </BrandingProvider>
            </ChatsProvider>
          </AuthProvider>
        </WindowStatusProvider>
      </ConnectionContext>
      {hasBanners && (
        <AppStatusBanners
          autoUpdate={autoUpdate}
          connectionStatus={screen === 'register' ? auth.appConnectionStatus : null}
        />
      )}
      {!online && <OfflineNotice />}
      {isUnstableRelease && (
        <span className="unstable-badge" role="note" aria-label="Loomwell Unstable build">
          Unstable
        </span>
      )}
      <Toaster />
    </div>
  )
}
