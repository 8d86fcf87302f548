import { Inbox } from 'lucide-react'
import type { WorkspacePage } from '@renderer/services/workspace/workspacePage'

export const inboxPage: WorkspacePage = {
  path: 'inbox',
  label: 'Inbox',
  icon: Inbox,
  rail: 'always',
  command: { keywords: 'notifications', isOnlyFound: true },
  panel: 'Inbox workspace',
  hasReader: true,
  load: async () => (await import('./InboxPage')).InboxPage,
}
