/**
 * Turns capability keys into a readable list, with fixed names for known keys and the key's own
 * words for others.
 */
const LABELS: Readonly<Record<string, string>> = {
  manage_roles: 'Manage Roles',
  view_access: 'View Access',
  manage_invitations: 'Manage Invitations',
  manage_users: 'Manage Users',
  manage_email: 'Manage Email',
  manage_registration: 'Manage Registration',
  manage_branding: 'Manage Branding',
  manage_workspace_apps: 'Manage Workspace Apps',
  manage_search: 'Manage Search',
  manage_ai_providers: 'Manage AI Providers',
  view_usage: 'View Usage',
  view_security_log: 'View Security Log',
  use_company_wide_search: 'Use Company-wide Search',
  manage_company_rules: 'Manage Company Rules',
  view_user_rules: 'View User Rules',
}

/**
 * The own-property check keeps a key like 'constructor' from finding an inherited member;
 * 'manage_other_things' becomes 'manage other things'.
 */
const capabilityLabel = (key: string): string =>
  Object.hasOwn(LABELS, key) ? (LABELS[key] ?? key) : key.replaceAll('_', ' ')

export const capabilityList = (keys: readonly string[]): string =>
  keys.map(capabilityLabel).join(', ') || 'None'
