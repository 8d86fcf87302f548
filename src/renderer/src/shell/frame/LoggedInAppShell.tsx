import type { ReactNode } from 'react'
import { Outlet } from 'react-router'
import { useStore } from 'zustand'
import type { PinnedApplication } from '@renderer/hooks/pinnedApplications/pinnedApplication'
import type { AppOutletContext, FramedOutletContext } from '../outletContext'
import { DocumentReader } from '@renderer/pages/coming'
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

export function LoggedInAppShell({
  outletContext,
  settingsPage,
  documentReaderFullscreen,
  children,
}: LoggedInAppShellProps) {
  const { path, title } = useStore(outletContext.documentReader.store).documentReader
  const context: FramedOutletContext = {
    ...outletContext,
    notificationUnreadCount: 0,
    onNotificationUnreadChange: () => undefined,
  }
  return (
    <DesktopMainFrame>
      {documentReaderFullscreen && path ? (
        <DocumentReader path={path} title={title} />
      ) : (
        (settingsPage ?? <Outlet context={context} />)
      )}
      {children}
    </DesktopMainFrame>
  )
}
