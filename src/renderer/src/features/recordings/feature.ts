/*
 * Describes the recordings page to the workspace, with a loader that imports the page's code when
 * it is called.
 */
import { Mic } from 'lucide-react'
import type { WorkspacePage } from '@renderer/services/workspace/workspacePage'

export const recordingsPage: WorkspacePage = {
  path: 'recordings',
  label: 'Recordings',
  icon: Mic,
  rail: 'at-first',
  command: { keywords: 'meetings transcripts' },
  panel: 'Recordings workspace',
  load: async () => (await import('./RecordingsPage')).RecordingsPage,
}
