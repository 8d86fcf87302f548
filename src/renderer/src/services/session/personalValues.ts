import type { StoredValues } from '@renderer/kit/lib/storedValues'

/** Keys that name no person but tell of documents, folders or projects. */
const TELLING_KEYS = [
  'loomwell.appSideChatOpen:',
  'loomwell.fileBrowser.selected',
  'loomwell.fileTree.expandedPaths',
  'loomwell.projectConversations.expandedGroups',
]

/** Keys that name whose they are. */
const OWNED_KEYS = [
  'loomwell.chat.pending-calendar:',
  'loomwell.commandPalette.recentDocuments.',
  'loomwell.files.companyWideSearch.',
  'loomwell.workflowReviewAlerts:',
]

const BRIEF_KEYS = 'loomwell.fileBrowser.selected'

/** Whether the value tells of somebody's work, as long as the window lasts. */
export const isBriefPersonalKey = (key: string): boolean => key.startsWith(BRIEF_KEYS)

/** The same of values that last longer. */
export const isPersonalKey = (key: string): boolean =>
  !isBriefPersonalKey(key) &&
  [...TELLING_KEYS, ...OWNED_KEYS].some((beginning) => key.startsWith(beginning))

/**
 * Removes what pages have noted of somebody's work: whoever signs in next on this computer learns nothing of
 * it. How the program looks and listens belongs to the computer and stays.
 */
export function forgetPersonalValues(userId: string, ...places: readonly StoredValues[]): void {
  const isPersonal = (key: string) =>
    key.includes(userId) || TELLING_KEYS.some((telling) => key.startsWith(telling))
  for (const values of places) values.removeAll(isPersonal)
}
