/*
 * Describes the agents page to the workspace; the page component itself is imported only when load
 * is called.
 */
import { Bot } from 'lucide-react'
import type { WorkspacePage } from '@renderer/services/workspace/workspacePage'

export const agentsPage: WorkspacePage = {
  path: 'agents',
  label: 'Sub-agents',
  icon: Bot,
  rail: 'when-pinned',
  command: { keywords: 'agents builder', isOnlyFound: true },
  panel: 'Agents workspace',
  load: async () => (await import('./AgentsPage')).AgentsPage,
}
