import type { AccessRole } from '@renderer/services/loomwell/access/accessRecords'

/** Marks the Roles that came with the deployment. */
export function RoleOrigin({ fixed, default_key }: Pick<AccessRole, 'fixed' | 'default_key'>) {
  if (!fixed && !default_key) return null
  return <small className="role-origin">{fixed ? 'Fixed' : 'Default'}</small>
}
