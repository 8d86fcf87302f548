/*
 * Filters the fixed list of pages down to those whose need, if they name one, this connection
 * meets.
 */
import { useCalendarConnection } from '@renderer/features/calendar'
import type { Connection } from '@renderer/services/session/connection'
import { useWorkflowCapability } from '@renderer/services/session/workflowCapabilities'
import type { WorkspacePage } from '@renderer/services/workspace/workspacePage'
import { PAGES } from '../pages'

/** Calendar and workflows are only there for a person who has them. */
export function useAvailablePages(connection: Connection | null): readonly WorkspacePage[] {
  const has = {
    calendar: useCalendarConnection(connection),
    workflows: useWorkflowCapability() === true,
  }
  // Workflows need a strict true, so an answer that is still pending hides their page.
  return PAGES.filter(({ needs }) => !needs || has[needs])
}
