import type { KeyboardEvent, PointerEvent } from 'react'
import { useAuth } from '@renderer/features/signIn'
import { classNames } from '@renderer/kit/controls/classNames'
import { ResizeHandle } from '@renderer/kit/controls/ResizeHandle'
import { useAccess } from '@renderer/features/access'
import type { PinnedApplication } from '@renderer/features/documents'
import { useLocation, useNavigate } from '@renderer/kit/router/Router'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import { useWindowStatus } from '@renderer/services/workspace/windowStatus'
import type { WorkspacePage } from '@renderer/services/workspace/workspacePage'
import { SidebarProfile } from './profile/SidebarProfile'
import { ProjectList, useChatProjects, useChats } from '@renderer/features/chat'
import { SidebarApplications } from './rail/SidebarApplications'
import './Sidebar.css'
import { isChatListShown, railPageAt } from './sidebarPage'

export interface SidebarProps {
  pages: readonly WorkspacePage[]
  themeMode: 'light' | 'dark'
  onToggleTheme(): void
  blueprintsConnected: boolean
  onOpenBlueprints(): void
  sidebarApplications: readonly PinnedApplication[]
  /** The one that the address names; null on every other page. */
  activeSidebarApplicationId: string | null
  onOpenSidebarApplication(application: PinnedApplication): void
  onRemoveSidebarApplication(id: string): void
  /** Its chats move out first. */
  onDeleteChatProject(projectId: string): Promise<void>
  onSidebarResizeStart(event: PointerEvent<HTMLElement>): void
  onSidebarResizeByKey(event: KeyboardEvent): void
}

/** The left-hand column of the workspace: where people go, and on the chat page what they talk about. */
export function Sidebar({
  pages,
  themeMode,
  onToggleTheme,
  blueprintsConnected,
  onOpenBlueprints,
  sidebarApplications,
  activeSidebarApplicationId,
  onOpenSidebarApplication,
  onRemoveSidebarApplication,
  onDeleteChatProject,
  onSidebarResizeStart,
  onSidebarResizeByKey,
}: SidebarProps) {
  const auth = useAuth()
  const { appBusy } = useWindowStatus()
  const chat = useChats()
  const project = useChatProjects()
  const { accessProfile } = useAccess()
  const { openSettings, openUserManagement } = useSettingsNavigation()
  const navigate = useNavigate()
  const location = useLocation()
  const activePage = railPageAt(location.pathname)
  const activeApplication = sidebarApplications.find(({ id }) => id === activeSidebarApplicationId)
  const hasList = activePage === 'chat' && !activeApplication

  function goTo(path: string) {
    const showsList = path === 'chat' && !isChatListShown(location)
    navigate(`/${path}`, { state: { isChatListShown: showsList } })
  }

  return (
    <aside
      className={classNames(
        'sidebar',
        hasList ? 'sidebar--chat' : 'sidebar--rail',
        auth.isLoggedIn && 'sidebar--with-apps',
      )}
      aria-label="Primary navigation"
    >
      {auth.isLoggedIn && (
        <SidebarApplications
          pages={pages}
          blueprintsConnected={blueprintsConnected}
          activePage={activePage}
          activeApplicationId={activeApplication?.id ?? null}
          applications={sidebarApplications}
          onSelectPage={goTo}
          onOpenBlueprints={onOpenBlueprints}
          onOpenApplication={onOpenSidebarApplication}
          onRemoveApplication={onRemoveSidebarApplication}
        />
      )}
      {auth.isLoggedIn && hasList && (
        <ProjectList
          chat={chat}
          project={project}
          appBusy={appBusy}
          onDeleteChatProject={onDeleteChatProject}
        />
      )}
      <ResizeHandle
        label="Resize sidebar"
        className="sidebar-resizer"
        onResizeStart={onSidebarResizeStart}
        onResizeByKey={onSidebarResizeByKey}
      />
      <SidebarProfile
        {...auth}
        accessProfile={accessProfile}
        healthRoot={auth.health?.root ?? null}
        isBusy={appBusy}
        themeMode={themeMode}
        onToggleTheme={onToggleTheme}
        onLogin={auth.openLoginModal}
        onLogout={auth.logout}
        onOpenSettings={() => openSettings()}
        onOpenUserManagement={openUserManagement}
      />
    </aside>
  )
}
