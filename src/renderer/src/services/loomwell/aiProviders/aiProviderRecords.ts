import { flag, having, listOf, nullable, text, type Checked } from '@shared/json/checks'

/** Both null while nothing is chosen. */
const selection = { provider_config_id: nullable(text), model: nullable(text) }

export const isModelSelection = having({}, selection)
/** The model that the deployment uses for one kind of work. */
export type AiModelSelection = Checked<typeof isModelSelection>

export const isAutoReviewSettings = having(
  {},
  {
    ...selection,
    /** The deployment has the Vesk gate, which providers with `supports_vesk_gate` can run. */
    vesk_supported: flag,
    vesk_enabled: flag,
  },
)

/** A model, and what it is to be taken for. */
export const isModelChoice = having({ provider_config_id: text, model: text, reason: text })

/** Who decides between the choices: "vesk", or "model", which names one. */
export const isModelRouter = having({ kind: text }, { provider_config_id: text, model: text })

export const isModelChoiceSettings = having(
  {
    enabled: flag,
    /** Whose Vesk gate decides, with that router. */
    provider_config_id: nullable(text),
    choices: listOf(isModelChoice),
  },
  {
    /** Absent for Vesk. */
    router: isModelRouter,
    supports_model_router: flag,
  },
)
/** Whether and how the deployment picks the model for each request by itself. */
export type ModelChoiceSettings = Checked<typeof isModelChoiceSettings>

export const isProviderPreset = having(
  {
    key: text,
    name: text,
    /** "api_key", "azure" or "bedrock": which credential it takes. */
    adapter_type: text,
  },
  {
    logo: nullable(text),
    auth_method: nullable(text),
    base_url: nullable(text),
    models: nullable(listOf(text)),
    default_model: nullable(text),
    recommended_models: nullable(listOf(having({ id: text }, { display: nullable(text) }))),
    advanced: flag,
    supports_anthropic_workspace: flag,
  },
)
export type AiProviderPreset = Checked<typeof isProviderPreset>

export const isProviderModel = having({
  /** Of the row; the model is named by `model_id`. */
  id: text,
  model_id: text,
})
export type AiProviderModel = Checked<typeof isProviderModel>

export const isAiProvider = having(
  { id: text, name: text, models: listOf(isProviderModel) },
  {
    preset_key: nullable(text),
    adapter_type: nullable(text),
    auth_method: nullable(text),
    is_active: flag,
    configured: flag,
    is_default: flag,
    default_model: nullable(text),
    allowed_task_modes: nullable(listOf(text)),
    base_url: nullable(text),
    anthropic_workspace_id: nullable(text),
    trust_tier: nullable(text),
    supports_priority_service_tier: flag,
    /** "priority" or nothing. */
    service_tier: nullable(text),
    supports_vesk_gate: flag,
  },
)
export type AiProvider = Checked<typeof isAiProvider>

/** By the provider's adapter. */
export type AiProviderCredential =
  | { api_key: string }
  | { api_key: string; azure_endpoint: string; api_version: string }
  | { auth_method: 'instance_role' }
  | {
      auth_method: 'assume_role'
      role_arn: string
      aws_region_name: string
      external_id?: string
    }
  | {
      auth_method: 'static_keys'
      aws_access_key_id: string
      aws_secret_access_key: string
      aws_region_name: string
    }

export interface NewAiProvider {
  name: string
  preset_key: string
  models: readonly string[]
  default_model: string | null
  is_active: boolean
  auth_method: string | null
  /** Only where it is not that of the preset. */
  base_url?: string | null
  credential?: AiProviderCredential
  anthropic_workspace_id?: string
}

/** Null goes back to what the preset says. */
export interface AiProviderChange {
  base_url?: string | null
  anthropic_workspace_id?: string | null
  service_tier?: 'priority' | null
  is_active?: boolean
}
