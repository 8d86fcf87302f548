import { uniqueId } from '@shared/ids/uniqueId'
import { useContext } from 'react'
import type { ComposerAttachment } from '@renderer/features/transcript'
import { usePlatform } from '@renderer/services/session/platform'
import { filesPreferenceScopeKey } from '@renderer/services/session/scopeKeys'
import {
  ChatWindowContext,
  DocumentWindowContext,
  useIsMainWindow,
} from '@renderer/services/session/windowBootstrap'
import { useAccessProfile } from '@renderer/features/access'
import { AppWorkspace } from './AppWorkspace'
import { useFilesCompanyWideSearch } from './hooks/useFilesCompanyWideSearch'
import { useListsAfterReconnect } from './hooks/useListsAfterReconnect'
import { useSettingsNavigation } from './hooks/useSettingsNavigation'
import { useChatWindow, useDocumentWindow } from './hooks/useSingleWindow'
import { useWindowSession } from './hooks/useWindowSession'
import { useWindowSizeMode } from './hooks/useWindowSizeMode'
import type { AppOutletContext, AttachedPrompt } from './outletContext'

const promptChip = ({ title, content, icon }: AttachedPrompt): ComposerAttachment => ({
  id: uniqueId(),
  filename: title,
  status: 'ready',
  promptContent: content,
  icon,
})

/** The root of every window: makes what its screens work with, and keeps it while they come and go. */
export function App() {
  const platform = usePlatform()
  const chatWindow = useContext(ChatWindowContext)
  const documentWindow = useContext(DocumentWindowContext)
  const isMainWindow = useIsMainWindow()
  const { workspace, auth, connection, ...notices } = useWindowSession(isMainWindow)
  const { chat, documentReader } = workspace
  const { activeInstanceId, configuredBaseUrl, currentUser } = auth

  useWindowSizeMode(auth, platform)
  useListsAfterReconnect(isMainWindow ? auth.appConnectionStatus : null, chat, workspace.project)
  useDocumentWindow(documentWindow, auth, documentReader, platform.bridge)
  const isChatWindowReady = useChatWindow(chatWindow, auth, chat, platform.bridge)
  const { openSettings } = useSettingsNavigation()
  const scopeKey = filesPreferenceScopeKey(activeInstanceId, configuredBaseUrl, currentUser?.id)
  const { clearPreference, ...filesSearch } = useFilesCompanyWideSearch(
    connection,
    scopeKey,
    platform,
  )
  const access = useAccessProfile(connection, auth.accessToken)

  const outletContext: AppOutletContext = {
    ...notices,
    ...workspace,
    ...access,
    auth: {
      ...auth,
      async logout() {
        clearPreference()
        await auth.logout()
      },
    },
    accessDeploymentKey: activeInstanceId ?? configuredBaseUrl,
    publicSpacesEnabled: auth.authConfigReady && auth.authRuntimeConfig.publicSpacesEnabled,
    filesSearch,
    openSettings,
    onOpenChatConversation(id) {
      if (!chatWindow || (isChatWindowReady && chatWindow.conversationId === id))
        void chat.openChatConversation(id)
    },
    prefillNewChat(message, prompt) {
      const key = chat.startNewChat()
      chat.setComposerDraft(key, message)
      if (prompt) chat.setComposerAttachments(key, (chips) => [...chips, promptChip(prompt)])
    },
  }
  // Another screen would be drawn for nobody.
  if (!auth.hasStarted) return null
  return (
    <AppWorkspace
      connection={connection}
      outletContext={outletContext}
      isChatWindowReady={isChatWindowReady}
    />
  )
}
