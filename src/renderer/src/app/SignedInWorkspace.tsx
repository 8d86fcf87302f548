import { useContext, useState } from 'react'
import { useNavigate } from 'react-router'
import { LoggedInAppModals } from '@renderer/features/signIn'
import { CommandPalette } from './palette/CommandPalette'
import { useCommandPalette } from './palette/useCommandPalette'
import { usePinnedApplications } from '@renderer/features/documents'
import { AdminSettings, BlueprintLibraryModal, Settings } from './coming/panels'
import { useConnection } from '@renderer/services/session/connection'
import { CurrentUserProvider } from '@renderer/services/session/currentUser'
import {
  ChatWindowContext,
  DocumentWindowContext,
} from '@renderer/services/session/windowBootstrap'
import { DocumentWindowFrame } from './frame/DocumentWindowFrame'
import { LoggedInAppShell } from './frame/LoggedInAppShell'
import { useBlueprintConnection } from './hooks/useBlueprintConnection'
import { useDocumentOpener } from './hooks/useDocumentOpener'
import type { PendingIntegrationClaim } from './hooks/useProgramRequests'
import { useSettingsNavigation } from './hooks/useSettingsNavigation'
import type { AppOutletContext } from './outletContext'
import { useTheme } from './theme'

export interface SignedInWorkspaceProps {
  outletContext: AppOutletContext
  pendingIntegrationClaim: PendingIntegrationClaim | null
}

/** Everything that a signed-in person has around the page: the frame, settings and search. */
export function SignedInWorkspace(props: SignedInWorkspaceProps) {
  const { outletContext } = props
  const { auth, chat, project, documentReader, filesSearch } = outletContext
  const connection = useConnection()
  const navigate = useNavigate()
  const isChatWindow = useContext(ChatWindowContext) !== null
  const isDocumentWindow = useContext(DocumentWindowContext) !== null
  const settings = useSettingsNavigation()
  const palette = useCommandPalette()
  const { themeMode, toggleTheme } = useTheme()
  const { applications, unpinApplication } = usePinnedApplications(connection)
  const openLoomwellPath = useDocumentOpener(documentReader, applications)
  const blueprintsConnected = useBlueprintConnection(connection, settings.isSettingsRoute)
  const [blueprintLibraryOpen, setBlueprintLibraryOpen] = useState(false)
  const onOpenBlueprints = () => setBlueprintLibraryOpen(true)

  function openDashboard(applicationId: string) {
    documentReader.resetDocumentReader()
    navigate(`/dashboard/${encodeURIComponent(applicationId)}`)
  }

  async function deleteProject(projectId: string) {
    await project.deleteChatProjectOnly(projectId)
    await chat.handleProjectDeleted(projectId)
  }

  return (
    <CurrentUserProvider value={auth.currentUser}>
      {isDocumentWindow ? (
        <DocumentWindowFrame store={documentReader.store} />
      ) : (
        <LoggedInAppShell
          outletContext={outletContext}
          settingsPage={isChatWindow ? null : settingsPageOf(settings, props)}
          onOpenSearch={palette.open}
          themeMode={themeMode}
          onToggleTheme={toggleTheme}
          onOpenUserManagement={settings.openUserManagement}
          blueprintsConnected={blueprintsConnected}
          onOpenBlueprints={onOpenBlueprints}
          sidebarApplications={applications}
          onOpenSidebarApplication={({ id }) => openDashboard(id)}
          onRemoveSidebarApplication={unpinApplication}
          onDeleteChatProject={deleteProject}
        />
      )}
      {blueprintsConnected && blueprintLibraryOpen && (
        <BlueprintLibraryModal onClose={() => setBlueprintLibraryOpen(false)} />
      )}
      {!isChatWindow && <LoggedInAppModals auth={auth} isBusy={outletContext.appBusy} />}
      {!isChatWindow && connection && (
        <CommandPalette
          connection={connection}
          isOpen={palette.isOpen}
          onClose={palette.close}
          chat={chat}
          project={project}
          onlyDocuments={isDocumentWindow}
          openLoomwellPath={openLoomwellPath}
          filesScopeKey={filesSearch.filesPreferenceScopeKey}
          filesCompanyWideSearch={filesSearch.filesCompanyWideSearch}
          pinnedApplications={applications}
          onOpenDashboard={openDashboard}
          blueprintsConnected={blueprintsConnected}
          onOpenBlueprints={onOpenBlueprints}
          onOpenChatConversation={outletContext.onOpenChatConversation}
          onNavigate={navigate}
          openSettings={outletContext.openSettings}
        />
      )}
    </CurrentUserProvider>
  )
}

/** Personal settings or administration, when the address names them. */
function settingsPageOf(
  {
    isSettingsRoute,
    isAdminSettingsRoute,
    closeSettings,
  }: ReturnType<typeof useSettingsNavigation>,
  { outletContext, pendingIntegrationClaim }: SignedInWorkspaceProps,
) {
  const page = { outletContext, onClose: closeSettings }
  if (isSettingsRoute)
    return <Settings {...page} pendingIntegrationClaim={pendingIntegrationClaim} />
  return isAdminSettingsRoute ? <AdminSettings {...page} /> : null
}
