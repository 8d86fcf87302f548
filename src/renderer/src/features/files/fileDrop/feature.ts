/*
 * Describes the upload page for the workspace and imports its code only when load is called.
 */
import { Upload } from 'lucide-react'
import type { WorkspacePage } from '@renderer/services/workspace/workspacePage'

export const fileDropPage: WorkspacePage = {
  path: 'file-drop',
  label: 'File drop',
  icon: Upload,
  command: { label: 'File Drop', keywords: 'upload import' },
  load: async () => (await import('./FileDropPage')).FileDropPage,
}
