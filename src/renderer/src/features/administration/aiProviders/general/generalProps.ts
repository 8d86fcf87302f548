/*
 * Carries the shared settings and usable models from GeneralPanel to its sections.
 */
import type { AiSettings } from '../aiSettingsOf'
import type { ModelOption } from '../modelOptions'

export interface GeneralProps {
  settings: AiSettings
  options: readonly ModelOption[]
}
