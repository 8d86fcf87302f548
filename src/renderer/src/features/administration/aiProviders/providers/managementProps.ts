import type { Notice } from '@renderer/kit/settings/SettingsNotice'
import type { AiProvider } from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import type { AiSettings } from '../createAiSettings'

export interface ManagementProps {
  settings: AiSettings
  provider: AiProvider
  tell(notice: Notice | null): void
}
