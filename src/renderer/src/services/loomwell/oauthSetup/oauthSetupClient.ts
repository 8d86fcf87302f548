import { isUuid } from '@shared/ids/uuid'
import { flag, having, listOf, nullable, text, type Checked } from '@shared/json/checks'
import { admit } from '../invalidAnswer'
import { askOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'

const stored = {
  /** "db" when the deployment keeps the client itself. */
  source: nullable(text),
  client_id: nullable(text),
  /** The secret itself is never shown. */
  has_client_secret: flag,
  redirect_uri: nullable(text),
  /** Given when the deployment manages the callback itself. */
  callback_uri: nullable(text),
  updated_at: nullable(text),
}

const isGoogleSetup = having(
  { configured: flag },
  {
    ...stored,
    /** People may sign in with it. */
    enabled: flag,
    login_redirect_uri: nullable(text),
  },
)
/** The one Google client of a deployment, for signing in and for people's connections. */
export type GoogleOAuthSetup = Checked<typeof isGoogleSetup>

const isMicrosoftSetup = having(
  { configured: flag },
  {
    ...stored,
    tenant: nullable(text),
    /** Without it nobody can sign in with Microsoft. */
    tenant_is_directory_id: flag,
    graph_base_url: nullable(text),
    admin_consent_url: nullable(text),
    required_permissions: nullable(listOf(text)),
  },
)
/** The same at Microsoft. */
export type MicrosoftOAuthSetup = Checked<typeof isMicrosoftSetup>

interface SavedClient {
  /** Left out to keep the stored one. */
  client_secret?: string
  /** Replacing a client ends everybody's connection; the deployment answers 409 until this is true. */
  acknowledge_reconnect?: boolean
}

export interface GoogleOAuthChange extends SavedClient {
  client_id: string
  enabled?: boolean
}

export interface MicrosoftOAuthChange extends SavedClient {
  client_id: string | null
  tenant: string
  graph_base_url: string | null
}

type StoredCallback = Pick<GoogleOAuthSetup, 'callback_uri' | 'redirect_uri'>

/** Microsoft's name for a tenant that signs people in. */
export const isDirectoryTenantId = (value: string): boolean => isUuid(value.trim())

/** The clients with which a deployment introduces itself to Google and Microsoft. */
export function createOAuthSetupClient(transport: LoomwellTransport) {
  const ask = askOf(transport)

  /** Where people come back to: what the deployment says, else what was saved, else the usual place. */
  const callbackAt =
    (provider: 'google' | 'microsoft') =>
    ({ callback_uri, redirect_uri }: StoredCallback): string =>
      callback_uri || redirect_uri || `${transport.apiBase}/integrations/${provider}/callback`
  const googleCallbackOf = callbackAt('google')
  const microsoftCallbackOf = callbackAt('microsoft')

  return {
    googleCallbackOf,
    microsoftCallbackOf,

    getGoogleOAuthSetup: async () =>
      admit(await ask('loomwell_admin_google_oauth_get', {}), isGoogleSetup),
    /** Takes the newest setup, too: its callback stays as it is. */
    async saveGoogleOAuthSetup(change: GoogleOAuthChange, now: StoredCallback) {
      const body = withCallback(change, now, googleCallbackOf)
      return admit(await ask('loomwell_admin_google_oauth_save', { body }), isGoogleSetup)
    },
    clearGoogleOAuthSetup: () => ask('loomwell_admin_google_oauth_clear', {}),

    getMicrosoftOAuthSetup: async () =>
      admit(await ask('loomwell_admin_microsoft_oauth_get', {}), isMicrosoftSetup),
    /** As for Google. */
    async saveMicrosoftOAuthSetup(change: MicrosoftOAuthChange, now: StoredCallback) {
      const body = withCallback(change, now, microsoftCallbackOf)
      return admit(await ask('loomwell_admin_microsoft_oauth_save', { body }), isMicrosoftSetup)
    },
    clearMicrosoftOAuthSetup: () => ask('loomwell_admin_microsoft_oauth_clear', {}),
  }
}

/** A deployment that manages its callback itself is told none. */
const withCallback = <Change extends object>(
  change: Change,
  now: StoredCallback,
  callbackOf: (setup: StoredCallback) => string,
) => (now.callback_uri ? change : { ...change, redirect_uri: callbackOf(now) })
