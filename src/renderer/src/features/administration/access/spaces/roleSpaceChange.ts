import type {
  AccessCommand,
  AccessProfile,
  AccessRole,
  OwnAccess,
  SpaceAccessLevel,
} from '@renderer/services/loomwell/access/accessRecords'
import { canEditRoleDefinition } from '../roles/roleAuthority'

interface RoleSpaceChange {
  spaceId: string
  /** Null takes the Space out of the Role. */
  level: SpaceAccessLevel | null
  own: OwnAccess
  profile: AccessProfile
}

/** A Role's Spaces are replaced as a whole, so whoever changes one of them needs a right to all. */
export function roleSpaceCommand(role: AccessRole, change: RoleSpaceChange): AccessCommand {
  const { level, own, profile, spaceId } = change
  if (typeof role.member_count !== 'number') {
    throw new Error('The complete Role member impact is unavailable.')
  }
  if (!canEditRoleDefinition(role, own, profile)) {
    throw new Error('This change requires authority over the complete Role bundle.')
  }
  const others = role.spaces
    .filter(({ space_id }) => space_id !== spaceId)
    .map((grant) => [grant.space_id, grant.level])
  const spaces = Object.fromEntries(level ? [...others, [spaceId, level]] : others)
  return { kind: 'role_update', role_id: role.id, spaces }
}
