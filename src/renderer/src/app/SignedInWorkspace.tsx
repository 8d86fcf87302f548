import { useContext, useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { activeChatTitle, activeConversationId, useChats } from '@renderer/features/chat'
import { useDocumentReader } from '@renderer/features/documents'
import { useScheduleFireToasts } from '@renderer/features/schedules'
import { useAuth } from '@renderer/features/signIn'
import { useConnection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import {
  ChatWindowContext,
  DocumentWindowContext,
  useIsMainWindow,
} from '@renderer/services/session/windowBootstrap'
import { useEventCount } from '@renderer/services/reading/useEventCount'
import { ChatAfterReload } from './ChatAfterReload'
import { useListsAfterReconnect } from './hooks/useListsAfterReconnect'
import { singleWindowPhase } from './hooks/useSingleWindow'
import { useWorkspace } from './hooks/useWorkspace'
import { OpeningChat } from './OpeningChat'
import { WorkspaceProviders } from './WorkspaceProviders'
import { WorkspaceScreen } from './WorkspaceScreen'

/** Everything that a window loads and does for a signed-in person. */
export function SignedInWorkspace() {
  const workspace = useWorkspace()
  const chatWindow = useContext(ChatWindowContext)
  if (!workspace) return null
  return (
    <WorkspaceProviders workspace={workspace}>
      {chatWindow ? (
        <SingleChat conversationId={chatWindow.conversationId} />
      ) : (
        <WorkspaceOfWindow />
      )}
    </WorkspaceProviders>
  )
}

function WorkspaceOfWindow() {
  const { bridge } = usePlatform()
  const connection = useConnection()
  const isMainWindow = useIsMainWindow()
  useListsAfterReconnect(isMainWindow)
  useScheduleFireToasts(isMainWindow ? connection : null, useChats())
  useDocumentOfWindow()
  return (
    <>
      <WorkspaceScreen />
      {!bridge && <ChatAfterReload />}
    </>
  )
}

/** Opens the document of a document window. */
function useDocumentOfWindow() {
  const documentWindow = useContext(DocumentWindowContext)
  const auth = useAuth()
  const { openLoomwellPath } = useDocumentReader()
  const isReady = documentWindow && singleWindowPhase(documentWindow, auth) === 'ready'
  const path = isReady ? documentWindow.path : undefined
  useEffect(() => {
    if (path) openLoomwellPath(path)
  }, [path, openLoomwellPath])
}

/** Keeps a chat window on its conversation, and the conversation as new as the last look at it. */
function SingleChat({ conversationId }: { conversationId: string }) {
  const { store, openChatConversation } = useChats()
  const shownConversationId = useStore(store, activeConversationId)
  const title = useStore(store, activeChatTitle)
  const looks = useEventCount('focus')
  const isOpening = useRef(false)

  useEffect(() => {
    if (isOpening.current) return
    isOpening.current = true
    void openChatConversation(conversationId).finally(() => {
      isOpening.current = false
    })
  }, [conversationId, openChatConversation, looks])

  if (shownConversationId !== conversationId) return <OpeningChat />
  return (
    <>
      <title>{title || 'Chat'}</title>
      <WorkspaceScreen />
    </>
  )
}
