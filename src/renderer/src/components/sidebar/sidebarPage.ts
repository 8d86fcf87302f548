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
