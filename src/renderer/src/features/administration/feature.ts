/*
 * Describes the 'admin' route; its page is imported on `load`.
 */
import type { RoutedPage } from '@renderer/services/workspace/workspacePage'

export const administrationPage: RoutedPage = {
  path: 'admin',
  load: async () => (await import('./AdministrationPage')).AdministrationPage,
}
