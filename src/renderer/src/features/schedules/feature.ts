/*
 * Describes the schedules page for the workspace and imports its component only when `load` is
 * called.
 */
import { CalendarClock } from 'lucide-react'
import type { WorkspacePage } from '@renderer/services/workspace/workspacePage'

export const schedulesPage: WorkspacePage = {
  path: 'schedules',
  label: 'Schedules',
  icon: CalendarClock,
  rail: 'when-pinned',
  command: { keywords: 'automations agent' },
  panel: 'Schedules workspace',
  load: async () => (await import('./SchedulesPage')).SchedulesPage,
}
