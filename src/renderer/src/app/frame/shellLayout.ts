import type { PinnedApplication } from '@renderer/features/documents'
import { pageAt } from '../pages'

/** What stands beside the page. There is room for one. */
export type RightSlot = 'none' | 'chat-run' | 'email' | 'document'

interface RightSlotInput {
  /** The page needs the whole width. */
  suppressed: boolean
  /** One of the agents that work for the chat is looked at. */
  chatRunOpen?: boolean
  emailOpen?: boolean
  documentOpen: boolean
}

export function effectiveRightSlot(input: RightSlotInput): RightSlot {
  if (input.suppressed) return 'none'
  if (input.chatRunOpen) return 'chat-run'
  if (input.emailOpen) return 'email'
  return input.documentOpen ? 'document' : 'none'
}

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
  chatRunOpen = false,
  emailOpen = false,
): ShellLayout {
  const dashboardId = dashboardIdOf(path)
  const application = applications.find(({ id }) => id === dashboardId)
  const { panel, hasReader = panel === undefined } = pageAt(path)
  const isChat = panel === undefined && !application
  const rightSlot = effectiveRightSlot({
    suppressed: !hasReader,
    chatRunOpen: chatRunOpen && isChat,
    emailOpen: emailOpen && isChat,
    documentOpen,
  })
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
