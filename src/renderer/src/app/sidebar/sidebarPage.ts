import { isRecord } from '@shared/json/records'

/** The pages that the rail leads to. */
export type SidebarPage =
  'inbox' | 'chat' | 'files' | 'calendar' | 'recordings' | 'agents' | 'schedules' | 'workflows'

const PAGES: readonly SidebarPage[] = [
  'calendar',
  'inbox',
  'files',
  'recordings',
  'schedules',
  'workflows',
  'agents',
]

/** The page that a path belongs to; null for settings and administration, which lie over a page. */
export function sidebarPageOf(path: string): SidebarPage | null {
  if (path === '/settings' || path === '/admin') return null
  if (path.startsWith('/workflows/')) return 'workflows'
  return PAGES.find((page) => path === `/${page}`) ?? 'chat'
}

/** Whether the list of chats takes the place of the page, for want of room beside it. */
export const isChatListShown = (navigationState: unknown): boolean =>
  isRecord(navigationState) && navigationState.isChatListShown === true
