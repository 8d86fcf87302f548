import { Blocks } from 'lucide-react'
import type { SettingsSection } from '@renderer/kit/settings/sections'

/** Where people connect their accounts, applications and tool servers. */
export const appsSection: SettingsSection = {
  id: 'apps',
  label: 'Apps',
  caption: 'Custom and MCPs',
  icon: Blocks,
  load: async () => (await import('./AppsPanel')).AppsPanel,
}
