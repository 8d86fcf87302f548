import type { KeyboardEvent, PointerEvent } from 'react'
import { useLocation, useNavigate } from 'react-router'
import type { AuthSessionController } from '@renderer/features/signIn'
import { classNames } from '@renderer/kit/controls/classNames'
import { ResizeHandle } from '@renderer/kit/controls/ResizeHandle'
import type { AccessProfileState } from '@renderer/features/access'
import type { PinnedApplication } from '@renderer/features/documents'
import { useConnection } from '@renderer/services/session/connection'
import { SidebarProfile } from './profile/SidebarProfile'
import { ProjectList, type ProjectListProps } from '@renderer/features/chat'
import { SidebarApplications } from './rail/SidebarApplications'
import './Sidebar.css'
import { isChatListShown, sidebarPageOf, type SidebarPage } from './sidebarPage'
import { useCalendarConnection } from './useCalendarConnection'

/** Most of it is the outlet context and what the frame gets itself, under the same names. */
export interface SidebarProps extends ProjectListProps {
  auth: Pick<
    AuthSessionController,
    | 'authReady'
    | 'isLoggedIn'
    | 'currentUserName'
    | 'currentUserRole'
    | 'health'
    | 'openLoginModal'
    | 'logout'
  >
  accessProfile: AccessProfileState
  notificationUnreadCount: number
  themeMode: 'light' | 'dark'
  onToggleTheme(): void
  openSettings(): void
  onOpenUserManagement(): void
  blueprintsConnected: boolean
  onOpenBlueprints(): void
  sidebarApplications: readonly PinnedApplication[]
  /** The one that the address names; null on every other page. */
  activeSidebarApplicationId: string | null
  onOpenSidebarApplication(application: PinnedApplication): void
  onRemoveSidebarApplication(id: string): void
  onSidebarResizeStart(event: PointerEvent<HTMLElement>): void
  onSidebarResizeByKey(event: KeyboardEvent): void
}

/** The left-hand column of the workspace: where people go, and on the chat page what they talk about. */
export function Sidebar({
  auth,
  accessProfile,
  notificationUnreadCount,
  themeMode,
  onToggleTheme,
  openSettings,
  onOpenUserManagement,
  blueprintsConnected,
  onOpenBlueprints,
  sidebarApplications,
  activeSidebarApplicationId,
  onOpenSidebarApplication,
  onRemoveSidebarApplication,
  onSidebarResizeStart,
  onSidebarResizeByKey,
  ...projectList
}: SidebarProps) {
  const navigate = useNavigate()
  const location = useLocation()
  const activePage = sidebarPageOf(location.pathname)
  const calendarConnected = useCalendarConnection(useConnection())
  const activeApplication = sidebarApplications.find(({ id }) => id === activeSidebarApplicationId)
  const hasList = activePage === 'chat' && !activeApplication

  function goTo(page: SidebarPage) {
    const showsList = page === 'chat' && !isChatListShown(location.state)
    navigate(`/${page}`, { state: { isChatListShown: showsList } })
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
          calendarConnected={calendarConnected}
          blueprintsConnected={blueprintsConnected}
          notificationUnreadCount={notificationUnreadCount}
          activePage={activePage}
          activeApplicationId={activeApplication?.id ?? null}
          applications={sidebarApplications}
          onSelectPage={goTo}
          onOpenBlueprints={onOpenBlueprints}
          onOpenApplication={onOpenSidebarApplication}
          onRemoveApplication={onRemoveSidebarApplication}
        />
      )}
      {auth.isLoggedIn && hasList && <ProjectList {...projectList} />}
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
        isBusy={projectList.appBusy}
        themeMode={themeMode}
        onToggleTheme={onToggleTheme}
        onLogin={auth.openLoginModal}
        onLogout={auth.logout}
        onOpenSettings={() => openSettings()}
        onOpenUserManagement={onOpenUserManagement}
      />
    </aside>
  )
}
