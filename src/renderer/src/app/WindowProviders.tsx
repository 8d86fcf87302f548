import type { ReactNode } from 'react'
import { isOnThisMachine } from '@shared/loomwellProtocol'
import { type Access, AccessProvider } from '@renderer/features/access'
import { BrandingProvider } from '@renderer/features/branding'
import {
  AttachmentQueueProvider,
  ChatProjectsProvider,
  ChatsProvider,
  ReasoningEffortProvider,
} from '@renderer/features/chat'
import {
  DocumentReaderProvider,
  type FilesSearch,
  FilesSearchProvider,
} from '@renderer/features/documents'
import { type Auth, AuthProvider } from '@renderer/features/signIn'
import { type ChatActions, ChatActionsProvider } from '@renderer/services/chatActions'
import { DraftsProvider } from '@renderer/services/drafts/useDraft'
import { type Connection, ConnectionContext } from '@renderer/services/session/connection'
import {
  useReadWorkflowCapabilities,
  WorkflowCapabilitiesProvider,
} from '@renderer/services/session/workflowCapabilities'
import { NearbyDeploymentContext } from '@renderer/services/useOnlineStatus'
import { type WindowStatus, WindowStatusProvider } from '@renderer/services/windowStatus'
import type { Workspace } from './workspace'

interface WindowProvidersProps {
  /** Null while nobody is signed in. */
  connection: Connection | null
  status: WindowStatus
  auth: Auth
  access: Access
  filesSearch: FilesSearch
  workspace: Workspace
  chatActions: ChatActions
  children: ReactNode
}

/** Hands every page what lasts as long as the window. Each reads it by the hook of its feature. */
export function WindowProviders({
  connection,
  status,
  auth,
  access,
  filesSearch,
  workspace,
  chatActions,
  children,
}: WindowProvidersProps) {
  const workflows = useReadWorkflowCapabilities(connection)
  const isNearby =
    auth.appConnectionStatus?.state === 'connected' &&
    connection !== null &&
    isOnThisMachine(connection.session.apiBase)
  return (
    <ConnectionContext value={connection}>
      <NearbyDeploymentContext value={isNearby}>
        <WindowStatusProvider value={status}>
          <AuthProvider value={auth}>
            <AccessProvider value={access}>
              <BrandingProvider baseUrl={auth.configuredBaseUrl}>
                <WorkflowCapabilitiesProvider value={workflows}>
                  <FilesSearchProvider value={filesSearch}>
                    <DocumentReaderProvider value={workspace.documentReader}>
                      <DraftsProvider value={workspace.drafts}>
                        <ChatsProvider value={workspace.chat}>
                          <ChatProjectsProvider value={workspace.project}>
                            <ReasoningEffortProvider value={workspace.reasoning}>
                              <AttachmentQueueProvider value={workspace.attachments}>
                                <ChatActionsProvider value={chatActions}>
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
              </BrandingProvider>
            </AccessProvider>
          </AuthProvider>
        </WindowStatusProvider>
      </NearbyDeploymentContext>
    </ConnectionContext>
  )
}
