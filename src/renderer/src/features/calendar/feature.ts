/*
 * Describes the calendar page to the workspace: its path, label, icon and command, with the page
 * itself imported on `load`.
 */
import { Calendar } from 'lucide-react'
import type { WorkspacePage } from '@renderer/services/workspace/workspacePage'

export const calendarPage: WorkspacePage = {
  path: 'calendar',
  label: 'Calendar',
  icon: Calendar,
  rail: 'at-first',
  command: { keywords: 'events week agenda', isOnlyFound: true },
  panel: 'Calendar workspace',
  needs: 'calendar',
  load: async () => (await import('./CalendarPage')).CalendarPage,
}
