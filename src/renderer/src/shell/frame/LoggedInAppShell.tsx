import type { ReactNode } from 'react'
import { Outlet } from 'react-router'
import type { PinnedApplication } from '@renderer/hooks/pinnedApplications/pinnedApplication'
import type { AppOutletContext, FramedOutletContext } from '../outletContext'
import type { ThemeMode } from '../theme'
import { DesktopMainFrame } from './DesktopMainFrame'

export interface LoggedInAppShellProps {
  outletContext: AppOutletContext
  /** Personal settings or administration, over the page that stays behind them. */
  settingsPage: ReactNode
  themeMode: ThemeMode
  onToggleTheme(): void
  /** The window shows one document and nothing else. */
  documentReaderFullscreen: boolean
  sidebarApplications: readonly PinnedApplication[]
  onRemoveSidebarApplication(id: string): void
  blueprintsConnected: boolean
  blueprintLibraryOpen: boolean
  onOpenBlueprints(): void
  onCloseBlueprints(): void
  onOpenSearch(): void
  onOpenUserManagement(): void
  /** Deletes it and moves its conversations out first. */
  onDeleteChatProject(projectId: string): Promise<void>
  /** Banners, dialogs and the command palette, drawn after the frame. */
  children?: ReactNode
}

export function LoggedInAppShell({ outletContext, settingsPage, children }: LoggedInAppShellProps) {
  const context: FramedOutletContext = {
    ...outletContext,
    notificationUnreadCount: 0,
    onNotificationUnreadChange: () => undefined,
  }
  return (
    <DesktopMainFrame>
      {settingsPage ?? <Outlet context={context} />}
      {children}
    </DesktopMainFrame>
  )
}
