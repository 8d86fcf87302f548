/*
 * Shared props for the components that manage one existing provider.
 */
import type { AiProvider } from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import type { AiSettings } from '../aiSettingsOf'

export interface ManagementProps {
  settings: AiSettings
  provider: AiProvider
}
