/**
 * Describes the AI providers a deployment can use, how a model is selected among them, and the
 * presets from which a provider can be set up. Each preset is built by one helper from a key, a
 * name and a map of model ids to display names, with common defaults for the rest. Providers take
 * their adapter types from the same set as the presets.
 */
export interface AiProvider {
  id: string
  name: string
  preset_key: string
  adapter_type: 'api_key' | 'azure' | 'bedrock'
  auth_method: string | null
  is_active: boolean
  configured: boolean
  is_default: boolean
  default_model: string | null
  models: { id: string; model_id: string }[]
  allowed_task_modes: string[]
  base_url: string | null
  anthropic_workspace_id: string | null
  trust_tier: string
  supports_priority_service_tier: boolean
  service_tier: 'priority' | null
  supports_vesk_gate: boolean
}

/** A model of a provider, or neither. */
export interface ModelSelection {
  provider_config_id: string | null
  model: string | null
}

/** When the deployment picks the model for each request by itself. */
export interface ModelChoiceSettings {
  enabled: boolean
  /** Whose Vesk gate decides. */
  provider_config_id: string | null
  choices: { provider_config_id: string; model: string; reason: string }[]
  /**
   * Provider and model exist only on the model kind, so check kind before reading them.
   */
  router: { kind: 'vesk' } | { kind: 'model'; provider_config_id: string; model: string }
  supports_model_router: boolean
}

export const noModelChoice: ModelChoiceSettings = {
  enabled: false,
  provider_config_id: null,
  choices: [],
  router: { kind: 'vesk' },
  supports_model_router: true,
}

export interface AiProviderPreset {
  key: string
  name: string
  logo: string | null
  adapter_type: AiProvider['adapter_type']
  auth_method: string | null
  base_url: string | null
  models: string[]
  default_model: string | null
  recommended_models: { id: string; display: string }[]
  advanced: boolean
  supports_anthropic_workspace: boolean
}

/**
 * Derives three fields from the one map of models. Object keys like these keep the order in which
 * they were written, so the first becomes the default: for Northlight AI that is lumen-2. The
 * differences are spread last and win over both defaults and derived values.
 */
const preset = (
  key: string,
  name: string,
  models: Record<string, string>,
  differences: Partial<AiProviderPreset> = {},
): AiProviderPreset => ({
  key,
  name,
  logo: null,
  adapter_type: 'api_key',
  auth_method: 'api_key',
  base_url: null,
  models: Object.keys(models),
  default_model: Object.keys(models)[0] ?? null,
  recommended_models: Object.entries(models).map(([id, display]) => ({ id, display })),
  advanced: false,
  supports_anthropic_workspace: false,
  ...differences,
})

/**
 * Put the model that should be the default first in its map. Azure and the own endpoint pass an
 * empty map, which gives no models and a null default.
 */
export const aiProviderPresets: readonly AiProviderPreset[] = [
  preset(
    'northlight-ai',
    'Northlight AI',
    { 'lumen-2': 'Lumen 2', 'lumen-2-mini': 'Lumen 2 mini' },
    { base_url: 'https://models.northlight.example/v1' },
  ),
  preset(
    'anthropic',
    'Anthropic',
    { 'claude-sonnet-4-5': 'Claude Sonnet 4.5', 'claude-haiku-4-5': 'Claude Haiku 4.5' },
    { supports_anthropic_workspace: true },
  ),
  preset(
    'openrouter',
    'OpenRouter',
    { 'moonshotai/kimi-k2': 'Kimi K2', 'deepseek/deepseek-chat': 'DeepSeek Chat' },
    { base_url: 'https://openrouter.ai/api/v1' },
  ),
  preset(
    'fireworks',
    'Fireworks',
    { 'accounts/fireworks/models/glm-4p6': 'GLM 4.6' },
    { base_url: 'https://api.fireworks.ai/inference/v1' },
  ),
  preset(
    'bedrock',
    'Amazon Bedrock',
    { 'anthropic.claude-sonnet-4-5': 'Claude Sonnet 4.5' },
    { adapter_type: 'bedrock', auth_method: 'instance_role', advanced: true },
  ),
  preset('azure', 'Azure OpenAI', {}, { adapter_type: 'azure', advanced: true }),
  preset('own-endpoint', 'Own endpoint', {}, { advanced: true }),
]
