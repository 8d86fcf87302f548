import { type ReactNode, useContext, useMemo } from 'react'
import { uniqueId } from '@shared/ids/uniqueId'
import { AccessProvider, useAccessController } from '@renderer/features/access'
import {
  AttachmentQueueProvider,
  type ChatThreadController,
  ChatProjectsProvider,
  ChatsProvider,
  ReasoningEffortProvider,
} from '@renderer/features/chat'
import {
  DocumentReaderProvider,
  type FilesSearch,
  FilesSearchProvider,
  useFilesSearchController,
} from '@renderer/features/documents'
import { type Auth, AuthProvider, useAuth } from '@renderer/features/signIn'
import { type ChatActions, ChatActionsProvider } from '@renderer/services/workspace/chatActions'
import type { Drafts } from '@renderer/services/drafts/createDrafts'
import { DraftsProvider } from '@renderer/services/drafts/useDraft'
import { useConnection } from '@renderer/services/session/connection'
import { filesPreferenceScopeKey } from '@renderer/services/session/scopeKeys'
import { ChatWindowContext } from '@renderer/services/session/windowBootstrap'
import {
  useReadWorkflowCapabilities,
  WorkflowCapabilitiesProvider,
} from '@renderer/services/session/workflowCapabilities'
import type { Workspace } from './workspace'

interface WorkspaceProvidersProps {
  workspace: Workspace
  children: ReactNode
}

/** Hands the pages of a signed-in person what they share. Each reads it by the hook of its feature. */
export function WorkspaceProviders({ workspace, children }: WorkspaceProvidersProps) {
  const auth = useAuth()
  const connection = useConnection()
  const { activeInstanceId, configuredBaseUrl, currentUser } = auth
  const filesSearch = useFilesSearchController(
    connection,
    filesPreferenceScopeKey(activeInstanceId, configuredBaseUrl, currentUser?.id),
  )
  return (
    <AuthProvider value={useForgetfulLogout(auth, filesSearch, workspace.drafts)}>
      <AccessProvider value={useAccessController(connection, auth.accessToken)}>
        <WorkflowCapabilitiesProvider {...useReadWorkflowCapabilities(connection)}>
          <FilesSearchProvider value={filesSearch}>
            <DocumentReaderProvider value={workspace.documentReader}>
              <DraftsProvider value={workspace.drafts}>
                <ChatsProvider value={workspace.chat}>
                  <ChatProjectsProvider value={workspace.project}>
                    <ReasoningEffortProvider value={workspace.reasoning}>
                      <AttachmentQueueProvider value={workspace.attachments}>
                        <ChatActionsProvider value={useActionsOf(workspace.chat)}>
                          {children}
                        </ChatActionsProvider>
                      </AttachmentQueueProvider>
                    </ReasoningEffortProvider>
                  </ChatProjectsProvider>
                </ChatsProvider>
              </DraftsProvider>
            </DocumentReaderProvider>
          </FilesSearchProvider>
        </WorkflowCapabilitiesProvider>
      </AccessProvider>
    </AuthProvider>
  )
}

/** Nothing that a person has written or preferred stays behind. */
function useForgetfulLogout(auth: Auth, filesSearch: FilesSearch, drafts: Drafts): Auth {
  const connection = useConnection()
  return useMemo(
    () => ({
      ...auth,
      async logout() {
        filesSearch.clearPreference()
        await auth.logout()
        if (connection?.session.signal.aborted) drafts.forget()
      },
    }),
    [auth, connection, drafts, filesSearch],
  )
}

function useActionsOf(chat: ChatThreadController): ChatActions {
  const chatWindow = useContext(ChatWindowContext)
  return useMemo(
    () => ({
      openConversation(id, options) {
        if (!chatWindow || chatWindow.conversationId === id)
          void chat.openChatConversation(id, options)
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
    [chat, chatWindow],
  )
}
