import type { Notice } from '@renderer/kit/settings/SettingsNotice'
import type { AiSettings } from '../createAiSettings'
import type { ModelOption } from '../modelOptions'

export interface GeneralProps {
  settings: AiSettings
  options: readonly ModelOption[]
  tell(notice: Notice | null): void
}
