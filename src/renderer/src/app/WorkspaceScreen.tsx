/*
 * Assembles all that a signed-in person has on screen. The hooks at the top of WorkspaceScreen
 * fetch the controllers for chats, documents, pinned applications and search, and the markup hands
 * them on to the shell and to the layers above it. What appears depends on the kind of window: a
 * document window gets only its own frame, and a chat window goes without settings, app modals and
 * search. Documents open through one function from useDocumentOpener, which first makes sure that
 * the current page can show them.
 */
import { createElement, type ReactNode, useContext, useEffect, useState } from 'react'
import { BlueprintLibrary, useBlueprintConnection } from '@renderer/features/blueprints'
import { useChatProjects, useChats } from '@renderer/features/chat'
import {
  type DocumentReaderController,
  type PinnedApplication,
  DocumentAccessLayer,
  isDocumentWindowModifierClick,
  useDocumentReader,
  usePinnedApplications,
  useUnsavedDocumentNotices,
} from '@renderer/features/documents'
import { NoteHandOffScope } from '@renderer/features/recordings'
import { LoggedInAppModals, useAuth } from '@renderer/features/signIn'
import { NewWebhookKey } from '@renderer/features/workflows'
import { usePageEscape } from '@renderer/kit/controls/usePageEscape'
import { prepareFrameHosts } from '@renderer/kit/framedDocument/frameHosts'
import { useLocation, useNavigate } from '@renderer/kit/router/Router'
import { lazyPage } from '@renderer/services/workspace/lazyPage'
import { useConnection } from '@renderer/services/session/connection'
import { CurrentUserProvider } from '@renderer/services/session/currentUser'
import {
  ChatWindowContext,
  DocumentWindowContext,
  useIsMainWindow,
} from '@renderer/services/session/windowBootstrap'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import { useWindowStatus } from '@renderer/services/workspace/windowStatus'
import { DocumentWindowFrame } from './frame/DocumentWindowFrame'
import { focusReader } from './frame/focusPage'
import { LoggedInAppShell } from './frame/LoggedInAppShell'
import { shellLayout } from './frame/shellLayout'
import { useAvailablePages } from './hooks/useAvailablePages'
import { isOverlayPath, OVERLAYS } from './pages'
import { CommandPalette } from './palette/CommandPalette'
import { useCommandPalette } from './palette/useCommandPalette'
import { useTheme } from './theme'

/** Escape closes them already while they load. */
function LoadingSettings({ children }: { children?: ReactNode }) {
  // Runs in the wrapper given to lazyPage and not in the settings page, whose code may not have
  // arrived yet.
  usePageEscape(useSettingsNavigation().closeSettings, { coversPage: true })
  return children
}

/**
 * Built once, outside any component: calling lazyPage during a render would make a new component
 * type each time, and React would mount the page afresh. The keys carry a slash so that they match
 * pathname, so a path of 'settings' is found under '/settings'.
 */
const overlays = new Map(
  OVERLAYS.map(({ path, load }) => [`/${path}`, createElement(lazyPage(load, LoadingSettings))]),
)

/** Everything that a signed-in person has around the page: the frame, settings and search. */
export function WorkspaceScreen() {
  const auth = useAuth()
  const { appBusy } = useWindowStatus()
  const chat = useChats()
  const project = useChatProjects()
  const documentReader = useDocumentReader()
  const connection = useConnection()
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const isChatWindow = useContext(ChatWindowContext) !== null
  const isDocumentWindow = useContext(DocumentWindowContext) !== null
  // Chat and document windows pass null here, even when they have a connection.
  const pages = useAvailablePages(isChatWindow || isDocumentWindow ? null : connection)
  const palette = useCommandPalette()
  const { themeMode, toggleTheme } = useTheme()
  const { applications, unpinApplication } = usePinnedApplications(connection)
  // Notices, the blueprint library and the palette share this one opener, so a document finds room
  // in the same way from each of them.
  const openLoomwellPath = useDocumentOpener(documentReader, applications)
  const isMainWindow = useIsMainWindow()
  useUnsavedDocumentNotices(isMainWindow ? connection : null, openLoomwellPath)
  const blueprintsConnected = useBlueprintConnection(connection)
  // Kept here because both the sidebar and the command palette can open the library.
  const [blueprintLibraryOpen, setBlueprintLibraryOpen] = useState(false)
  const onOpenBlueprints = () => setBlueprintLibraryOpen(true)
  // Whatever prepareFrameHosts returns goes to React as the cleanup of this effect.
  useEffect(() => (isMainWindow ? prepareFrameHosts() : undefined), [isMainWindow])

  // Resets the reader before it changes the page. The id is encoded so that it stays one segment
  // of the address: 'a/b' becomes '/dashboard/a%2Fb'.
  function openDashboard(applicationId: string) {
    documentReader.resetDocumentReader()
    navigate(`/dashboard/${encodeURIComponent(applicationId)}`)
  }

  // The chats are fetched again only after the project is gone. If the deletion fails, the refresh
  // is skipped and the caller gets the rejection.
  async function deleteProject(projectId: string) {
    await project.deleteChatProject(projectId)
    await chat.refreshChatConversations()
  }

  return (
    <CurrentUserProvider value={auth.currentUser}>
      {isDocumentWindow ? (
        <DocumentWindowFrame />
      ) : (
        <NoteHandOffScope>
          <LoggedInAppShell
            pages={pages}
            settingsPage={(!isChatWindow && overlays.get(pathname)) || null}
            onOpenSearch={palette.open}
            themeMode={themeMode}
            onToggleTheme={toggleTheme}
            blueprintsConnected={blueprintsConnected}
            onOpenBlueprints={onOpenBlueprints}
            sidebarApplications={applications}
            onOpenSidebarApplication={({ id }) => openDashboard(id)}
            onRemoveSidebarApplication={unpinApplication}
            onDeleteChatProject={deleteProject}
          />
        </NoteHandOffScope>
      )}
      {connection && blueprintLibraryOpen && (
        <BlueprintLibrary
          connection={connection}
          onClose={() => setBlueprintLibraryOpen(false)}
          onOpenFolder={(path) => void openLoomwellPath(path, { hint: { type: 'folder' } })}
        />
      )}
      {!isChatWindow && <LoggedInAppModals auth={auth} isBusy={appBusy} />}
      {!isChatWindow && connection && (
        <CommandPalette
          connection={connection}
          isOpen={palette.isOpen}
          onClose={palette.close}
          onlyDocuments={isDocumentWindow}
          pages={pages}
          openLoomwellPath={openLoomwellPath}
          pinnedApplications={applications}
          onOpenDashboard={openDashboard}
          blueprintsConnected={blueprintsConnected}
          onOpenBlueprints={onOpenBlueprints}
        />
      )}
      <DocumentAccessLayer />
      {connection && <NewWebhookKey connection={connection} />}
    </CurrentUserProvider>
  )
}

/** Opens documents from anywhere: a page that leaves them no room gives way to the chat. */
function useDocumentOpener(
  { openLoomwellPath, openDocumentWindow }: DocumentReaderController,
  applications: readonly PinnedApplication[],
): DocumentReaderController['openLoomwellPath'] {
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const { leaveCalendarConversation } = useChats()
  // Asks shellLayout what it would do if a document were the only panel open. A page has room if
  // the right slot would then go to that document.
  const hasRoom =
    !isOverlayPath(pathname) &&
    shellLayout(pathname, applications, { document: 1 }).rightSlot === 'document'

  return async (path, options) => {
    // Each chat has a document of its own, and the calendar's gives way to the one from before.
    if (!hasRoom && !isDocumentWindowModifierClick(options?.event, openDocumentWindow))
      leaveCalendarConversation()
    // Tells whether the document has opened in the panel of this window. If it hasn't, the page
    // stays as it is and the focus doesn't move.
    const isInPanel = await openLoomwellPath(path, options)
    // The pathname is the one from when the opening was asked for. A call from an overlay passes
    // false for behindSettings, a call from another page without room passes true.
    if (isInPanel && !hasRoom) navigate('/', { behindSettings: !isOverlayPath(pathname) })
    // Comes after the navigation, because a page without room has no reader to focus.
    if (isInPanel) await focusReader()
    return isInPanel
  }
}
