import { useContext } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { useStore } from 'zustand'
import { isUnstableRelease } from '@shared/releaseIdentity'
import { activeChatTitle, activeConversationId, useChats } from '@renderer/features/chat'
import { PendingIntegrationClaimContext } from '@renderer/features/connections'
import { useScheduleFireToasts } from '@renderer/features/schedules'
import { useAuth } from '@renderer/features/signIn'
import { Toaster } from '@renderer/kit/toasts/Toaster'
import { useOnlineStatus } from '@renderer/services/useOnlineStatus'
import { useConnection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import { ChatWindowContext, useIsMainWindow } from '@renderer/services/session/windowBootstrap'
import { useSettingsNavigation } from '@renderer/services/useSettingsNavigation'
import { AppRouteGate } from './AppRouteGate'
import './AppWorkspace.css'
import { useAutoUpdate } from './hooks/useAutoUpdate'
import { useProgramRequests } from './hooks/useProgramRequests'
import { useWorkspaceDictation } from './hooks/useWorkspaceDictation'
import { AppStatusBanners } from './updates/AppStatusBanners'
import { OfflineNotice } from './updates/OfflineNotice'
import { windowScreen } from './windowScreen'

interface AppWorkspaceProps {
  /** Only in a window with a single chat: its person is signed in. */
  isChatWindowReady: boolean
}

/** Lays out the window: one screen, and under it the lines that say how the program is. */
export function AppWorkspace({ isChatWindowReady }: AppWorkspaceProps) {
  const auth = useAuth()
  const chat = useChats()
  const connection = useConnection()
  const platform = usePlatform()
  const chatWindow = useContext(ChatWindowContext)
  const isMainWindow = useIsMainWindow()
  const online = useOnlineStatus()
  const { pathname } = useLocation()
  const { openSettings } = useSettingsNavigation()
  const autoUpdate = useAutoUpdate(platform, isMainWindow)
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
      <PendingIntegrationClaimContext value={pendingIntegrationClaim}>
        <AppRouteGate screen={screen} />
      </PendingIntegrationClaimContext>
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
