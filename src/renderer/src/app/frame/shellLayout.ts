import type { PinnedApplication } from '@renderer/features/documents'
import { pageAt } from '../pages'

/** What stands beside the page. There is room for one. */
type RightSlot = 'none' | 'chat-run' | 'email' | 'document'

/** The place of each in the order of opening; 0 or absent while it is closed. */
export type OpenPanels = Partial<Record<RightSlot, number>>

const SLOTS: readonly RightSlot[] = ['none', 'document', 'email', 'chat-run']

/** What was opened last is seen. Closing it brings back what was there before. */
const lastOpened = (panels: OpenPanels): RightSlot =>
  SLOTS.reduce((last, slot) => ((panels[slot] ?? 0) > (panels[last] ?? 0) ? slot : last))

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
  panels: OpenPanels,
): ShellLayout {
  const dashboardId = dashboardIdOf(path)
  const application = applications.find(({ id }) => id === dashboardId)
  const { panel, hasReader = panel === undefined } = pageAt(path)
  const isChat = panel === undefined && !application
  const beside = isChat ? panels : { document: panels.document }
  const rightSlot = hasReader ? lastOpened(beside) : 'none'
  return { dashboardId, application, pageLabel: panel ?? null, rightSlot }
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
