import type {
  AccessCommand,
  AccessProfile,
  AccessRole,
  OwnAccess,
} from '@renderer/services/loomwell/access/accessRecords'
import { canEditRoleDefinition, managedSpaces } from './roleAuthority'

export type RoleSpace = AccessRole['spaces'][number]
export type RoleSection = 'capabilities' | 'spaces'

/** What somebody has changed of a Role and not yet confirmed: only the differences, so that they fit a newer Role. */
export interface RoleEdits {
  roleId: string
  /** The access revision that they saw. */
  baseRevision: number
  section: RoleSection
  /** True for a capability to add, false for one to remove. */
  capabilities: Readonly<Record<string, boolean>>
  /** The new level in each Space; null where the grant is to go. */
  spaces: Readonly<Record<string, { name: string; level: string | null }>>
}

type RoleGrants = Pick<AccessRole, 'capabilities' | 'spaces'>

export const noEdits = (
  role: AccessRole,
  baseRevision: number,
  section: RoleSection,
): RoleEdits => ({
  roleId: role.id,
  baseRevision,
  section,
  capabilities: {},
  spaces: {},
})

export const hasEdits = ({ capabilities, spaces }: RoleEdits): boolean =>
  Object.keys(capabilities).length + Object.keys(spaces).length > 0

export function captureCapabilities(
  edits: RoleEdits,
  role: AccessRole,
  wanted: readonly string[],
): RoleEdits {
  const added = wanted.filter((key) => !role.capabilities.includes(key)).map((key) => [key, true])
  const removed = role.capabilities
    .filter((key) => !wanted.includes(key))
    .map((key) => [key, false])
  return { ...edits, capabilities: Object.fromEntries([...added, ...removed]) }
}

export function captureSpaces(
  edits: RoleEdits,
  role: AccessRole,
  wanted: readonly RoleSpace[],
): RoleEdits {
  const before = new Map(role.spaces.map((grant) => [grant.space_id, grant.level]))
  const after = new Set(wanted.map(({ space_id }) => space_id))
  const changed = wanted
    .filter(({ level, space_id }) => before.get(space_id) !== level)
    .map(({ level, name, space_id }) => [space_id, { name, level }])
  const removed = role.spaces
    .filter(({ space_id }) => !after.has(space_id))
    .map(({ name, space_id }) => [space_id, { name, level: null }])
  return { ...edits, spaces: Object.fromEntries([...changed, ...removed]) }
}

/** What the Role would give with the edits. */
export function withEdits(role: AccessRole, edits: RoleEdits | null): RoleGrants {
  if (edits?.roleId !== role.id) return role
  const kept = role.capabilities.filter((key) => edits.capabilities[key] !== false)
  const added = Object.keys(edits.capabilities).filter(
    (key) => edits.capabilities[key] && !kept.includes(key),
  )
  const known = new Set(role.spaces.map(({ space_id }) => space_id))
  const spaces = [
    ...role.spaces.map((grant) => ({ ...grant, ...edits.spaces[grant.space_id] })),
    ...Object.entries(edits.spaces)
      .filter(([id]) => !known.has(id))
      .map(([space_id, grant]) => ({ space_id, ...grant })),
  ]
  return {
    capabilities: [...kept, ...added],
    spaces: spaces.filter((grant): grant is RoleSpace => grant.level !== null),
  }
}

/** Gives the Role the edits. Whatever they are about is replaced as a whole. */
export function updateWith(role: AccessRole, edits: RoleEdits): AccessCommand {
  const { capabilities, spaces } = withEdits(role, edits)
  return {
    kind: 'role_update',
    role_id: role.id,
    ...(Object.keys(edits.capabilities).length > 0 && { capabilities }),
    ...(Object.keys(edits.spaces).length > 0 && {
      spaces: Object.fromEntries(spaces.map(({ level, space_id }) => [space_id, level])),
    }),
  }
}

/** Whether the person still has a right to all that they have changed. */
export function areEditsAllowed(
  edits: RoleEdits,
  role: AccessRole,
  own: OwnAccess,
  profile: AccessProfile,
): boolean {
  const managed = managedSpaces(own)
  const keys = Object.keys(edits.capabilities)
  return (
    edits.roleId === role.id &&
    canEditRoleDefinition(role, own, profile) &&
    keys.every((key) => profile.capabilities.includes(key)) &&
    (keys.length === 0 || profile.capabilities.includes('manage_roles')) &&
    Object.keys(edits.spaces).every((id) => managed.has(id))
  )
}
