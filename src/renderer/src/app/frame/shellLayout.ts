import type { PinnedApplication } from '@renderer/features/documents'
import { isWorkflowRoute } from '../workflowRoute'

/** What stands beside the page. There is room for one. */
export type RightSlot = 'none' | 'chat-run' | 'email' | 'document'

interface RightSlotInput {
  /** The page needs the whole width. */
  suppressed: boolean
  /** The panel with the agents that work for the chat is open. */
  chatRequested?: boolean
  /** One of them is chosen; without it the panel has nothing to show. */
  chatSelected?: boolean
  emailOpen?: boolean
  documentOpen: boolean
}

export function effectiveRightSlot(input: RightSlotInput): RightSlot {
  if (input.suppressed) return 'none'
  if (input.chatRequested && input.chatSelected) return 'chat-run'
  if (input.emailOpen) return 'email'
  return input.documentOpen ? 'document' : 'none'
}

/** Pages that are no part of the chat workspace, and what their panel is called. */
const PAGE_PANEL_LABELS: ReadonlyMap<string, string> = new Map([
  ['/files', 'File browser workspace'],
  ['/recordings', 'Recordings workspace'],
  ['/admin', 'Admin workspace'],
  ['/calendar', 'Calendar workspace'],
  ['/schedules', 'Schedules workspace'],
  ['/agents', 'Agents workspace'],
  ['/inbox', 'Inbox workspace'],
])

export interface ShellLayout {
  /** The pinned application that the address names; null on other pages. */
  dashboardId: string | null
  /** Absent also when the address names one that is not pinned. */
  application: PinnedApplication | undefined
  /** Null in the chat workspace. */
  pageLabel: string | null
  rightSlot: RightSlot
}

export function shellLayout(
  path: string,
  applications: readonly PinnedApplication[],
  documentOpen: boolean,
): ShellLayout {
  const dashboardId = dashboardIdOf(path)
  const application = applications.find(({ id }) => id === dashboardId)
  const pageLabel =
    PAGE_PANEL_LABELS.get(path) ?? (isWorkflowRoute(path) ? 'File browser workspace' : null)
  const suppressed = application !== undefined || (pageLabel !== null && path !== '/inbox')
  const rightSlot = effectiveRightSlot({ suppressed, documentOpen })
  return { dashboardId, application, pageLabel, rightSlot }
}

/** An address that cannot be read names no application that there is. */
function dashboardIdOf(path: string): string | null {
  const [, id] = /^\/dashboard\/(.+)$/.exec(path) ?? []
  if (id === undefined) return null
  try {
    return decodeURIComponent(id)
  } catch {
    return ''
  }
}
