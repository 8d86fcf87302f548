/*
 * Describes the chat page to the workspace; its component is imported only when `load` is called.
 */
import { MessageCircle } from 'lucide-react'
import type { WorkspacePage } from '@renderer/services/workspace/workspacePage'

export const chatPage: WorkspacePage = {
  path: 'chat',
  deeperPaths: ['dashboard/:dashboardId'],
  label: 'Chats',
  icon: MessageCircle,
  rail: 'always',
  command: { label: 'Chat' },
  load: async () => (await import('./page/Chat')).Chat,
}
