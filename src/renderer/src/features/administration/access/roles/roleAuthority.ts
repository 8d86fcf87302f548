import type {
  AccessProfile,
  AccessRole,
  OwnAccess,
} from '@renderer/services/loomwell/access/accessRecords'

/** Whether somebody holds the Role that may do everything. */
export const isSuperAdmin = ({ roles }: OwnAccess): boolean =>
  roles.some(({ default_key, fixed }) => fixed && default_key === 'super_admin')

export const managedSpaces = ({ spaces }: OwnAccess): ReadonlySet<string> =>
  new Set(spaces.filter(({ level }) => level === 'manager').map(({ space_id }) => space_id))

const holdsRole = ({ roles }: OwnAccess, { id }: AccessRole): boolean =>
  roles.some((role) => role.id === id)

/** Whether the Role is where the person has their own rights from: nobody widens those. */
export const suppliesOwnAuthority = (role: AccessRole, own: OwnAccess): boolean =>
  !isSuperAdmin(own) && role.capabilities.length > 0 && holdsRole(own, role)

/**
 * Whether somebody may try to change what a Role gives. That takes a right to all of it; the deployment decides
 * again.
 */
export function canEditRoleDefinition(
  role: AccessRole,
  own: OwnAccess,
  { capabilities }: AccessProfile,
): boolean {
  const managed = managedSpaces(own)
  const mayGrant = capabilities.includes('manage_roles')
  return (
    !role.fixed &&
    role.can_maintain !== false &&
    !suppliesOwnAuthority(role, own) &&
    role.capabilities.every((key) => capabilities.includes(key)) &&
    role.spaces.every(({ space_id }) => managed.has(space_id)) &&
    (mayGrant || (role.capabilities.length === 0 && managed.size > 0))
  )
}

/** Whether they may try to let people into the Role, or take them out. */
export function canChangeMembers(
  role: AccessRole,
  own: OwnAccess,
  profile: AccessProfile,
): boolean {
  if (suppliesOwnAuthority(role, own)) return false
  if (role.fixed) return isSuperAdmin(own) && role.default_key === 'super_admin'
  return canEditRoleDefinition(role, own, profile)
}
