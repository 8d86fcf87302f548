import { flag, having, number, nullable, text, type Checked } from '@shared/json/checks'
import { isRecord } from '@shared/json/records'
import { parseBranding } from '@shared/loomwellProtocol'
import { admit } from '../invalidAnswer'
import { requestOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'

export interface WorkspaceBranding {
  displayName: string
  /** Null for the product's own logo. */
  logoUrl: string | null
}

/** What is left out stays as it is. */
export interface BrandingChange {
  displayName?: string
  /** Null takes the logo away. */
  logo?: File | null
}

/** Who may make an account for themselves. */
export interface RegistrationPolicy {
  isOpen: boolean
  requiresInvite: boolean
  /** Empty for any. */
  domains: readonly string[]
}

const isErrorReporting = having(
  {
    /** "admin": the stored address holds. "environment": that of each process. "disabled": of older deployments. */
    mode: text,
  },
  {
    enabled: flag,
    enabled_after_restart: flag,
    has_admin_dsn: flag,
    environment_configured: flag,
    restart_required: flag,
    refresh_interval_seconds: nullable(number),
  },
)
/** Where the deployment's processes send their errors. The address itself is never shown. */
export type ErrorReporting = Checked<typeof isErrorReporting>

export interface ErrorReportingChange {
  mode: 'admin' | 'environment'
  /** Null removes the stored one; left out, it stays. */
  dsn?: string | null
}

/** How a deployment presents itself, whom it lets in, and where it reports its errors. */
export function createWorkspaceSettingsApi(transport: LoomwellTransport) {
  const request = requestOf(transport)
  const brandingOf = (answer: unknown): WorkspaceBranding =>
    parseBranding(answer, transport.apiBase)

  return {
    getBranding: async () => brandingOf(await request('GET /admin/deployment')),
    async saveBranding({ displayName, logo }: BrandingChange) {
      const form = new FormData()
      // The deployment takes an empty field for none.
      if (displayName !== undefined) form.set('display_name', displayName.trim() || ' ')
      if (logo) form.set('logo', logo)
      if (logo === null) form.set('clear_logo', 'true')
      const answer = await transport.fetchLoomwellForm('/admin/deployment', form, { method: 'PUT' })
      return brandingOf(answer)
    },

    getRegistration: async () => parsePolicy(await request('GET /admin/registration')),
    saveRegistration: async ({ isOpen, requiresInvite, domains }: RegistrationPolicy) =>
      parsePolicy(
        await request(
          'PUT /admin/registration',
          {},
          {
            registration_enabled: isOpen,
            require_invite: requiresInvite,
            allowed_registration_domains: domains,
          },
        ),
      ),

    getErrorReporting: async () =>
      admit(await request('GET /admin/error-reporting'), isErrorReporting),
    saveErrorReporting: async (change: ErrorReportingChange) =>
      admit(await request('PUT /admin/error-reporting', {}, change), isErrorReporting),
  }
}

function parsePolicy(answer: unknown): RegistrationPolicy {
  const policy = admit(answer, isRecord)
  const domains = policy.allowed_registration_domains
  return {
    isOpen: policy.registration_enabled !== false,
    requiresInvite: policy.require_invite !== false,
    domains: Array.isArray(domains) ? domains.filter(text) : [],
  }
}
