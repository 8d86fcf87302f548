import { isAdministrator } from '@renderer/services/session/currentUser'
import type { AccessProfileState } from './createAccessProfileController'

const ADMINISTRATIVE: ReadonlySet<string> = new Set([
  'manage_invitations',
  'manage_users',
  'manage_email',
  'manage_registration',
  'manage_branding',
  'manage_workspace_apps',
  'manage_search',
  'manage_ai_providers',
  'view_usage',
  'view_security_log',
  'manage_company_rules',
  'view_user_rules',
])

/** What a person may do in the administration. */
export interface AdministrationRights {
  /** Without access management their role decides, and an administrator may do everything. */
  isByRole: boolean
  /** Whether administration has anything for them. */
  mayOpen: boolean
  /** May see Roles and Spaces with who is in them. */
  mayOpenAccess: boolean
  has(capability: string): boolean
}

/** Null while nobody knows. */
export function administrationRights(
  access: AccessProfileState,
  role: string | undefined,
): AdministrationRights | null {
  switch (access.kind) {
    case 'active': {
      const { administration_entry: mayOpenAccess = false, capabilities } = access.profile
      return {
        isByRole: false,
        mayOpen: mayOpenAccess || capabilities.some((each) => ADMINISTRATIVE.has(each)),
        mayOpenAccess,
        has: (capability) => capabilities.includes(capability),
      }
    }
    case 'dormant':
    case 'legacy': {
      const mayOpen = isAdministrator(role)
      return { isByRole: true, mayOpen, mayOpenAccess: false, has: () => mayOpen }
    }
    default:
      return null
  }
}

export const mayAdministrate = (access: AccessProfileState, role: string | undefined): boolean =>
  administrationRights(access, role)?.mayOpen ?? false
