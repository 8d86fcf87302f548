import type { AccessProfileState } from '@renderer/features/access'
import { isAdministrator } from '@renderer/services/session/currentUser'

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

/** Whether administration has anything for this person. */
export function mayAdministrate(access: AccessProfileState, role: string): boolean {
  switch (access.kind) {
    case 'active': {
      const { administration_entry, capabilities } = access.profile
      return administration_entry === true || capabilities.some((each) => ADMINISTRATIVE.has(each))
    }
    case 'dormant':
    case 'legacy':
      return isAdministrator(role)
    default:
      return false
  }
}
