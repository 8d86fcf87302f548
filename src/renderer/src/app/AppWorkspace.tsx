import { WifiOff } from 'lucide-react'
import { useContext, useEffect, useState } from 'react'
import type { LoomwellBridge } from '@shared/bridge'
import { isUnstableRelease } from '@shared/releaseIdentity'
import { createReturningClaims, ReturningClaimsProvider } from '@renderer/features/connections'
import { useAuth } from '@renderer/features/signIn'
import { Tooltips } from '@renderer/kit/controls/Tooltips'
import { onceSeen } from '@renderer/kit/lib/firstScreen'
import { localValues } from '@renderer/kit/lib/storedValues'
import { useLocation, useNavigate } from '@renderer/kit/router/Router'
import { Toaster } from '@renderer/kit/toasts/Toaster'
import { type PagePlatform, usePlatform } from '@renderer/services/session/platform'
import {
  ChatWindowContext,
  DocumentWindowContext,
  useIsMainWindow,
} from '@renderer/services/session/windowBootstrap'
import {
  DICTATION_CHANGED,
  pushSpeechSettings,
  saveDictationEnabled,
} from '@renderer/services/speech/speechSettings'
import { useOnlineStatus } from '@renderer/services/workspace/useOnlineStatus'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import { WindowContent } from './WindowContent'
import './AppWorkspace.css'
import { useAddressOfSession } from './hooks/useAddressOfSession'
import { useProgramRequests } from './hooks/useProgramRequests'
import { useSingleWindow } from './hooks/useSingleWindow'
import { AppStatusBanners } from './updates/AppStatusBanners'
import { createAutoUpdate, type AutoUpdate } from './updates/autoUpdate'
import { StatusStrip } from './updates/StatusStrip'
import { windowScreen } from './windowScreen'

/** Lays out the window: one screen, and under it the lines that say how the program is. */
export function AppWorkspace() {
  const auth = useAuth()
  const platform = usePlatform()
  const chatWindow = useContext(ChatWindowContext)
  const documentWindow = useContext(DocumentWindowContext)
  const isSingleWindowReady = useSingleWindow(chatWindow ?? documentWindow, auth, platform.bridge)
  const isMainWindow = useIsMainWindow()
  const online = useOnlineStatus()
  const { pathname } = useLocation()
  const { openSettings } = useSettingsNavigation()
  const autoUpdate = useAutoUpdate(platform, isMainWindow)
  const [returningClaims] = useState(createReturningClaims)
  useProgramRequests(platform.bridge, {
    navigate: useNavigate(),
    openSettings,
    onClaim: returningClaims.receive,
  })
  useWorkspaceDictation(platform.bridge, isMainWindow)
  useAddressOfSession(auth.session)

  const screen = windowScreen({
    auth,
    isOpeningChat: chatWindow !== null && !isSingleWindowReady,
    isRegisterRoute: pathname === '/register',
  })
  const hasBanners = isMainWindow && (screen === 'workspace' || screen === 'register')

  return (
    <div className="app-workspace">
      <ReturningClaimsProvider value={returningClaims}>
        <WindowContent screen={screen} />
      </ReturningClaimsProvider>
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
      <Tooltips />
    </div>
  )
}

/** New versions of the program, of which the main process tells only its main window. */
function useAutoUpdate({ bridge }: PagePlatform, isMainWindow: boolean): AutoUpdate {
  const [autoUpdate] = useState(() => createAutoUpdate(bridge?.updater))
  useEffect(
    () => (isMainWindow ? onceSeen(autoUpdate.startAutoUpdateCheck) : undefined),
    [autoUpdate, isMainWindow],
  )
  return autoUpdate
}

/** Keeps the main process and this person's settings of dictation alike. */
function useWorkspaceDictation(bridge: LoomwellBridge | undefined, isMainWindow: boolean) {
  useEffect(() => {
    if (!bridge || !isMainWindow) return
    return onceSeen(() => void pushSpeechSettings(bridge.speech, localValues))
  }, [bridge, isMainWindow])

  useEffect(
    () =>
      bridge?.on('speech:dictation-enabled', (isOn) => {
        saveDictationEnabled(localValues, isOn)
        // Open settings read it again.
        window.dispatchEvent(new Event(DICTATION_CHANGED))
      }),
    [bridge],
  )
}

function OfflineNotice() {
  return (
    <StatusStrip icon={<WifiOff />}>
      You’re offline. Loomwell will reconnect when your connection is back.
    </StatusStrip>
  )
}
