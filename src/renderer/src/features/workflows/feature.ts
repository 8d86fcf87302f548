/*
 * Describes the Workflows page to the workspace as plain data, without pulling in its code.
 */
import { Workflow } from 'lucide-react'
import type { WorkspacePage } from '@renderer/services/workspace/workspacePage'

export const workflowsPage: WorkspacePage = {
  path: 'workflows',
  label: 'Workflows',
  icon: Workflow,
  deeperPaths: ['workflows/:workflowId', 'workflows/:workflowId/runs/:runId'],
  rail: 'when-pinned',
  command: { keywords: 'automations flow log runs', isOnlyFound: true },
  panel: 'File browser workspace',
  needs: 'workflows',
  // Imported only on call, so a bundler can keep the page in a chunk of its own.
  load: async () => (await import('./WorkflowsPage')).WorkflowsPage,
}
