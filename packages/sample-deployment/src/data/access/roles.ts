/*
 * Holds the vocabulary of access: the capabilities a Role can give, the shape of a Role, and the
 * translation between the levels Roles grant and the roles that Spaces store. The Capability type
 * and the runtime list both derive from the catalogue, so a new capability is added there alone.
 */
import type { SpaceRole } from '../knowledge/nodes.ts'

export type SpaceLevel = 'reader' | 'writer' | 'manager'

export const capabilityCatalogue = [
  { key: 'manage_roles', label: 'Manage Roles', group: 'administration' },
  { key: 'view_access', label: 'View Access', group: 'administration' },
  { key: 'manage_invitations', label: 'Manage Invitations', group: 'administration' },
  { key: 'manage_users', label: 'Manage Users', group: 'administration' },
  { key: 'manage_email', label: 'Manage Email', group: 'configuration' },
  { key: 'manage_registration', label: 'Manage Registration', group: 'configuration' },
  { key: 'manage_branding', label: 'Manage Branding', group: 'configuration' },
  { key: 'manage_workspace_apps', label: 'Manage Workspace Apps', group: 'configuration' },
  { key: 'manage_search', label: 'Manage Search', group: 'configuration' },
  { key: 'manage_ai_providers', label: 'Manage AI Providers', group: 'configuration' },
  { key: 'view_usage', label: 'View Usage', group: 'review' },
  { key: 'view_security_log', label: 'View Security Log', group: 'review' },
  { key: 'use_company_wide_search', label: 'Use Company-wide Search', group: 'knowledge' },
  { key: 'manage_company_rules', label: 'Manage Company Rules', group: 'knowledge' },
  { key: 'view_user_rules', label: 'View User Rules', group: 'knowledge' },
] as const
export type Capability = (typeof capabilityCatalogue)[number]['key']
export const CAPABILITIES = capabilityCatalogue.map(({ key }) => key)

export interface Role {
  id: string
  name: string
  /**
   * Authority over Roles refuses a fixed one, which therefore cannot be updated or deleted by a
   * command.
   */
  fixed: boolean
  default_key: string | null
  capabilities: Capability[]
  /** Space id to level. */
  spaces: Record<string, SpaceLevel>
  /** The Spaces for which it was made, where its maker may not manage every Role. */
  managed_scope: string[]
  /**
   * User ids. Commands keep each id here at most once.
   */
  members: string[]
}

/**
 * Grants pass through this table on their way into a Space, and previews use the one below to come
 * back. The two must stay inverse; the types demand an entry for each key but do not check that
 * manager and admin still point at each other.
 */
export const ROLE_OF_LEVEL: Record<SpaceLevel, SpaceRole> = {
  reader: 'reader',
  writer: 'writer',
  manager: 'admin',
}
export const LEVEL_OF_ROLE: Record<SpaceRole, SpaceLevel> = {
  reader: 'reader',
  writer: 'writer',
  admin: 'manager',
}
