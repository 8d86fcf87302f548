/*
 * Registers the settings page under its path, importing its code only when `load` is called.
 */
import type { RoutedPage } from '@renderer/services/workspace/workspacePage'

export const settingsPage: RoutedPage = {
  path: 'settings',
  load: async () => (await import('./SettingsPage')).SettingsPage,
}
