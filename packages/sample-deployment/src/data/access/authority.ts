/*
 * Works out how far one person may go in changing access, from the capabilities they hold and the
 * Spaces they administer. These facts are gathered once, and the two checks returned share them:
 * one judges an existing Role, the other a whole command, falling back on the first where the
 * command aims at a Role. After a change to Roles or Spaces a new Authority is needed.
 */
import { spaceRole } from '../knowledge/access.ts'
import type { Person } from '../people.ts'
import { roleIn, type AccessCommand, type AccessRecords } from './commands.ts'
import type { Capability, Role } from './roles.ts'

/** How far somebody may pass on access: never more than they have themselves. */
export interface Authority {
  /** Whether they may change what a Role gives. That takes a right to all of it. */
  overRole(role: Role): boolean
  allows(command: AccessCommand): boolean
  managesSpaces: boolean
}

export function authorityOf(
  actor: Person,
  held: readonly Capability[],
  records: AccessRecords,
): Authority {
  const managed = new Set(
    records.spaces.filter((space) => spaceRole(space, actor.id) === 'admin').map(({ id }) => id),
  )
  const managesRoles = held.includes('manage_roles')
  const isMember = ({ members }: Role) => members.includes(actor.id)
  const isSuperAdmin = (role: Role) => role.default_key === 'super_admin'
  const isSuper = records.roles.some((role) => isSuperAdmin(role) && isMember(role))
  // An empty list passes for everybody. A filled one takes manage_roles besides each capability in
  // it, so holding view_access alone is not enough to hand it on.
  const holds = (capabilities: readonly Capability[] = []) =>
    capabilities.every((key) => held.includes(key)) && (managesRoles || capabilities.length === 0)
  // True for no Spaces at all. With only A managed, [A] passes and [A, B] fails.
  const manages = (spaces: Iterable<string>) => [...spaces].every((id) => managed.has(id))

  /** Without "Manage Roles" they look after Roles that only open Spaces of theirs. */
  function overRole(role: Role) {
    const { capabilities, fixed, managed_scope, spaces } = role
    const scope = [...managed_scope, ...Object.keys(spaces)]
    return (
      !fixed &&
      // Nobody widens their own rights.
      (isSuper || capabilities.length === 0 || !isMember(role)) &&
      holds(capabilities) &&
      manages(Object.keys(spaces)) &&
      (managesRoles || scope.some((id) => managed.has(id)))
    )
  }

  function allows(command: AccessCommand): boolean {
    switch (command.kind) {
      case 'direct_space_grant_set':
        return managed.has(command.space_id)
      case 'role_create': {
        const { capabilities, managed_scope, spaces } = command
        const isInScope = managesRoles || managed_scope.length > 0
        return (
          isInScope && holds(capabilities) && manages([...managed_scope, ...Object.keys(spaces)])
        )
      }
      case 'role_membership_set': {
        const role = roleIn(records, command.role_id)
        // overRole refuses fixed Roles, so their membership is decided here: a super admin may
        // change who belongs to super_admin, and other fixed Roles stay as they are.
        return role.fixed ? isSuper && isSuperAdmin(role) : overRole(role)
      }
      case 'role_update': {
        const { capabilities, role_id, spaces = {} } = command
        // Both the Role as it stands and what it would become must pass. Whatever the command
        // leaves out counts as empty and passes here.
        return (
          overRole(roleIn(records, role_id)) && holds(capabilities) && manages(Object.keys(spaces))
        )
      }
      case 'role_delete':
        return overRole(roleIn(records, command.role_id))
    }
  }

  return { overRole, allows, managesSpaces: managed.size > 0 }
}
