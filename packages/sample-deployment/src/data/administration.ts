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
