import { administrationPage } from '@renderer/features/administration/feature'
import { agentsPage } from '@renderer/features/agents/feature'
import { calendarPage } from '@renderer/features/calendar/feature'
import { chatPage } from '@renderer/features/chat/feature'
import { filesPage } from '@renderer/features/files/feature'
import { fileDropPage } from '@renderer/features/files/fileDrop/feature'
import { inboxPage } from '@renderer/features/inbox/feature'
import { recordingsPage } from '@renderer/features/recordings/feature'
import { schedulesPage } from '@renderer/features/schedules/feature'
import { settingsPage } from '@renderer/features/settings/feature'
import { workflowsPage } from '@renderer/features/workflows/feature'
import { matchPath } from '@renderer/kit/router/matchPath'
import type { RoutedPage, WorkspacePage } from '@renderer/services/workspace/workspacePage'

/** Every page of the workspace, in the order of the rail and of the command palette. */
export const PAGES: readonly WorkspacePage[] = [
  inboxPage,
  chatPage,
  filesPage,
  calendarPage,
  recordingsPage,
  agentsPage,
  schedulesPage,
  workflowsPage,
  fileDropPage,
]

/** Settings and administration lie over the page from which they were opened. */
export const OVERLAYS: readonly RoutedPage[] = [settingsPage, administrationPage]

export const pathsOf = ({ path, deeperPaths = [] }: WorkspacePage) => [path, ...deeperPaths]

export const isOverlayPath = (pathname: string): boolean =>
  OVERLAYS.some(({ path }) => pathname === `/${path}`)

/** The page that an address belongs to. The chats have the start, and every address that no page has. */
export const pageAt = (pathname: string): WorkspacePage =>
  PAGES.find((page) => pathsOf(page).some((path) => matchPath(`/${path}`, pathname))) ?? chatPage
