/*
 * Describes the file browser as a workspace page called Spaces, whose code is imported only when
 * load runs.
 */
import { Folder } from 'lucide-react'
import type { WorkspacePage } from '@renderer/services/workspace/workspacePage'

export const filesPage: WorkspacePage = {
  path: 'files',
  label: 'Spaces',
  icon: Folder,
  rail: 'always',
  command: { keywords: 'files documents knowledge browser' },
  panel: 'File browser workspace',
  load: async () => (await import('./FilesPage')).FilesPage,
}
