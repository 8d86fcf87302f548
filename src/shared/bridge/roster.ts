/** A deployment of the roster as windows see it: without its credentials. */
export interface PublicInstance {
  id: string
  /** The API base: the deployment's origin followed by `/v1`. */
  baseUrl: string
  displayName: string
  logoUrl?: string | null
  unread?: number
  /** Nobody has signed in to it since it was added. */
  isUnused?: boolean
  signedIn: boolean
}

/** The signed-in user of a session, with the field names of the wire. */
export interface ActiveSessionIdentity {
  id: string
  email: string
  full_name: string | null
  role: string
  is_active: boolean
  created_at: string
  timezone: string | null
  effective_timezone?: string
  chat_suggestions_enabled: boolean
}

export interface PublicRoster {
  instances: PublicInstance[]
  activeId: string | null
  activeAccessToken: string | null
  activeIdentity: ActiveSessionIdentity | null
  /** The active sign-in lies in a keychain that nobody has unlocked yet. */
  isKeychainLocked?: boolean
}

export interface ActiveSession {
  accessToken: string | null
  identity: ActiveSessionIdentity | null
}

export interface AddInstanceRequest {
  baseUrl: string
  displayName?: string
}

export interface AddedInstance {
  id: string
  baseUrl: string
  displayName: string
}

/** The deployment's own answer, not yet checked. */
export type DeploymentBranding = { display_name?: unknown; logo_url?: unknown } | null
