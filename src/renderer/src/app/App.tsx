import { useContext, useEffect, useMemo, useRef, useState } from 'react'
import { uniqueId } from '@shared/ids/uniqueId'
import { useAccessController } from '@renderer/features/access'
import type { ChatProjectController, ChatThreadController } from '@renderer/features/chat'
import { useFilesSearchController } from '@renderer/features/documents'
import { type AuthSessionController, syncWindowSizeMode } from '@renderer/features/signIn'
import type { ChatActions } from '@renderer/services/chatActions'
import type { ChatConnectionStatus } from '@renderer/services/chatStream'
import { type PagePlatform, usePlatform } from '@renderer/services/session/platform'
import { filesPreferenceScopeKey } from '@renderer/services/session/scopeKeys'
import {
  ChatWindowContext,
  DocumentWindowContext,
  useIsMainWindow,
} from '@renderer/services/session/windowBootstrap'
import { AppWorkspace } from './AppWorkspace'
import { useChatWindow, useDocumentWindow } from './hooks/useSingleWindow'
import { useWindowSession } from './hooks/useWindowSession'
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
    platform.roster,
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

/**
 * Reads chats and their projects again after a lost connection: what happened meanwhile was not heard,
 * and what was opened meanwhile could not be read.
 */
function useListsAfterReconnect(
  connectionStatus: ChatConnectionStatus | null,
  { refreshChatConversations, retryOpening }: ChatThreadController,
  { refreshChatProjects }: ChatProjectController,
) {
  const state = connectionStatus?.state
  const wasLost = useRef(false)
  useEffect(() => {
    if (state === 'reconnecting') wasLost.current = true
    if (state !== 'connected' || !wasLost.current) return
    wasLost.current = false
    void refreshChatProjects()
    void refreshChatConversations()
    void retryOpening()
  }, [state, refreshChatConversations, refreshChatProjects, retryOpening])
}

type SignInState = Pick<AuthSessionController, 'authReady' | 'isLoggedIn' | 'authScreenStep'>

/** Null while it is being found out. */
function needsSignIn({ authReady, isLoggedIn, authScreenStep }: SignInState): boolean | null {
  if (isLoggedIn) return false
  return authReady && authScreenStep !== 'checking_session' ? true : null
}

/** A small window for signing in, and the person's own size for the workspace. */
function useWindowSizeMode(auth: SignInState, { bridge }: PagePlatform) {
  const [isAuthMode, setIsAuthMode] = useState<boolean | null>(null)
  const before = useRef<boolean | null>(null)
  // While a deployment is being asked the window keeps its size, so that it does not jump twice.
  const next = needsSignIn(auth) ?? isAuthMode
  if (next !== isAuthMode) setIsAuthMode(next)

  useEffect(() => {
    if (isAuthMode === null) return
    const life = new AbortController()
    const leavesWorkspace = isAuthMode && before.current === false
    before.current = isAuthMode
    void syncWindowSizeMode(isAuthMode, leavesWorkspace, () => life.signal.aborted, bridge)
    return () => life.abort()
  }, [isAuthMode, bridge])
}
