import type { ComboBoxOption } from '@renderer/kit/controls/comboBoxOptions'
import type {
  AiModelSelection,
  AiProvider,
} from '@renderer/services/loomwell/aiProviders/aiProviderRecords'

/** A model that can be chosen, with the provider that runs it. */
export interface ModelOption extends ComboBoxOption {
  provider: AiProvider
  model: string
}

/** What has it, and whether it can be used now. */
export interface ChosenModel {
  provider_config_id: string
  model: string
}

/** Whether the deployment can chat with its models. Azure is never used. */
export const canChat = (provider: AiProvider): boolean =>
  provider.is_active === true &&
  provider.configured === true &&
  provider.adapter_type !== 'azure' &&
  (provider.allowed_task_modes?.includes('chat') ?? false)

export const modelKey = ({ provider_config_id, model }: AiModelSelection): string =>
  `${provider_config_id ?? ''}\n${model ?? ''}`

/** One for each model of each provider that can chat: two providers may have the same model. */
export const modelOptionsOf = (providers: readonly AiProvider[]): ModelOption[] =>
  providers.filter(canChat).flatMap((provider) =>
    provider.models.map(({ model_id: model }) => ({
      value: modelKey({ provider_config_id: provider.id, model }),
      label: provider.name,
      hint: model,
      provider,
      model,
    })),
  )

export const selectionOf = ({ provider, model }: ModelOption): ChosenModel => ({
  provider_config_id: provider.id,
  model,
})
