import type { RoutedPage } from '@renderer/services/workspacePage'

export const settingsPage: RoutedPage = {
  path: 'settings',
  load: async () => (await import('./SettingsPage')).SettingsPage,
}
