import { uniqueId } from '@shared/ids/uniqueId'
import { useContext, useMemo } from 'react'
import { useAccessController } from '@renderer/features/access'
import { useFilesSearchController } from '@renderer/features/documents'
import type { ChatActions } from '@renderer/services/chatActions'
import { usePlatform } from '@renderer/services/session/platform'
import { filesPreferenceScopeKey } from '@renderer/services/session/scopeKeys'
import {
  ChatWindowContext,
  DocumentWindowContext,
  useIsMainWindow,
} from '@renderer/services/session/windowBootstrap'
import { AppWorkspace } from './AppWorkspace'
import { useListsAfterReconnect } from './hooks/useListsAfterReconnect'
import { useChatWindow, useDocumentWindow } from './hooks/useSingleWindow'
import { useWindowSession } from './hooks/useWindowSession'
import { useWindowSizeMode } from './hooks/useWindowSizeMode'
import { WindowProviders } from './WindowProviders'

/** The root of every window: makes what its pages work with, and keeps it while they come and go. */
export function App() {
  const platform = usePlatform()
  const chatWindow = useContext(ChatWindowContext)
  const documentWindow = useContext(DocumentWindowContext)
  const isMainWindow = useIsMainWindow()
  const { workspace, auth, connection, status } = useWindowSession(isMainWindow)
  const { chat, documentReader, drafts } = workspace
  const { activeInstanceId, configuredBaseUrl, currentUser } = auth

  useWindowSizeMode(auth, platform)
  useListsAfterReconnect(isMainWindow ? auth.appConnectionStatus : null, chat, workspace.project)
  useDocumentWindow(documentWindow, auth, documentReader, platform.bridge)
  const isChatWindowReady = useChatWindow(chatWindow, auth, chat, platform.bridge)
  const access = useAccessController(connection, auth.accessToken)
  const filesSearch = useFilesSearchController(
    connection,
    filesPreferenceScopeKey(activeInstanceId, configuredBaseUrl, currentUser?.id),
    platform,
  )
  const authWithSearch = useMemo(
    () => ({
      ...auth,
      async logout() {
        filesSearch.clearPreference()
        await auth.logout()
        if (connection?.session.signal.aborted) drafts.forget(connection.session)
      },
    }),
    [auth, connection, drafts, filesSearch],
  )
  const chatActions = useMemo(
    (): ChatActions => ({
      openConversation(id) {
        if (!chatWindow || (isChatWindowReady && chatWindow.conversationId === id))
          void chat.openChatConversation(id)
      },
      prefillNewChat(message, prompt) {
        const key = chat.startNewChat()
        chat.setComposerDraft(key, message)
        if (!prompt) return
        const { title: filename, content: promptContent, icon } = prompt
        const chip = { id: uniqueId(), filename, status: 'ready' as const, promptContent, icon }
        chat.setComposerAttachments(key, (chips) => [...chips, chip])
      },
    }),
    [chat, chatWindow, isChatWindowReady],
  )

  // Another screen would be drawn for nobody.
  if (!auth.hasStarted) return null
  return (
    <WindowProviders
      connection={connection}
      status={status}
      auth={authWithSearch}
      access={access}
      filesSearch={filesSearch}
      workspace={workspace}
      chatActions={chatActions}
    >
      <AppWorkspace isChatWindowReady={isChatWindowReady} />
    </WindowProviders>
  )
}
