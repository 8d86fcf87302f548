export interface Invite {
  id: string
  invited_email: string
  invite_key: string
  status: 'pending' | 'accepted' | 'revoked'
  expires_at: string
  /** A name, not an id. */
  created_by: string
  email_delivery_status: 'manual' | 'sent' | 'failed' | 'uncertain'
}

export interface EmailSetup {
  provider: string
  sender_name: string
  from_address: string
  api_key: string | null
  enabled: boolean
  status: 'valid' | 'invalid' | 'unverified'
  last_validated_at: string | null
  last_validation_error: string | null
}

export interface ErrorReporting {
  mode: 'admin' | 'environment' | 'disabled'
  dsn: string | null
  /** Whether the processes find an address in their environment. */
  environment: boolean
}

export interface AiProvider {
  id: string
  name: string
  preset_key: string
  adapter_type: 'api_key' | 'azure' | 'bedrock'
  auth_method: string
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

export interface OAuthClient {
  client_id: string | null
  client_secret: string | null
  redirect_uri: string | null
  updated_at: string | null
  /** Whether people may sign in with it. */
  enabled: boolean
  /** Microsoft only. */
  tenant: string
  graph_base_url: string | null
}

export const noOAuthClient: OAuthClient = {
  client_id: null,
  client_secret: null,
  redirect_uri: null,
  updated_at: null,
  enabled: false,
  tenant: '',
  graph_base_url: null,
}

export const aiProviderPresets = [
  {
    key: 'northlight-ai',
    name: 'Northlight AI',
    logo: null,
    adapter_type: 'api_key',
    auth_method: 'api_key',
    base_url: 'https://models.northlight.example/v1',
    models: ['lumen-2', 'lumen-2-mini'],
    default_model: 'lumen-2',
    recommended_models: [{ id: 'lumen-2', display: 'Lumen 2' }],
    advanced: false,
    supports_anthropic_workspace: false,
  },
  {
    key: 'own-endpoint',
    name: 'Own endpoint',
    logo: null,
    adapter_type: 'api_key',
    auth_method: 'api_key',
    base_url: null,
    models: [],
    default_model: null,
    recommended_models: [],
    advanced: true,
    supports_anthropic_workspace: false,
  },
]
