/** Tokens as the deployment issues them. In the program `refresh_token` is empty: the main process keeps it. */
export interface AuthTokens {
  access_token: string
  refresh_token: string
  /** Seconds from the moment of issue. */
  expires_in: number
  token_type: string
}

/** The signed-in person. */
export interface CurrentUser {
  id: string
  email: string
  full_name: string | null
  role: string
  is_active: boolean
  created_at: string
  timezone: string | null
  effective_timezone: string
  chat_suggestions_enabled: boolean
}

export interface AuthResponse {
  tokens: AuthTokens
  user: CurrentUser
}

/** How a deployment wants to be signed in to and used, as it says before anybody signs in. */
export interface AuthRuntimeConfig {
  allowedRegistrationDomains: readonly string[]
  knowledgeEventsEnabled: boolean
  publicSpacesEnabled: boolean
  registrationEnabled: boolean
  googleSignInEnabled: boolean
  directUploadEnabled: boolean
  emailDraftsV2Enabled: boolean
  maxUploadBytes: number
}

/** What a deployment offers to people who have not signed in. */
export interface PublicCapability {
  emailConfigured: boolean
  googleSignInEnabled: boolean
  microsoftSignInEnabled: boolean
  registrationEnabled: boolean
  inviteRequired: boolean
  /** The deployment stated both of the fields above; they are defaults otherwise. */
  registrationPolicyAvailable?: true
  discovery: { available: boolean; supported: boolean }
}
