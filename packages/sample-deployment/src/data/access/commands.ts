/*
 * Defines the commands that change access and the two ways to treat them: previewOf describes the
 * outcome without changing anything, and carryOut applies it to the records in place. Both look up
 * Roles and Spaces by id and throw a not-found error where the id is unknown. Neither asks whether
 * the actor may do it, so the caller has to settle that first.
 */
import { notFound } from '../../http/errors.ts'
import { newId } from '../../ids.ts'
import type { Space } from '../knowledge/nodes.ts'
import type { Person } from '../people.ts'
import {
  LEVEL_OF_ROLE,
  ROLE_OF_LEVEL,
  type Capability,
  type Role,
  type SpaceLevel,
} from './roles.ts'

type SpaceLevels = Record<string, SpaceLevel>

export type AccessCommand =
  | {
      kind: 'role_create'
      name: string
      capabilities: Capability[]
      spaces: SpaceLevels
      managed_scope: string[]
    }
  | {
      kind: 'role_update'
      role_id: string
      name?: string
      capabilities?: Capability[]
      spaces?: SpaceLevels
    }
  | { kind: 'role_delete'; role_id: string }
  | { kind: 'role_membership_set'; role_id: string; subject_id: string; present: boolean }
  | {
      kind: 'direct_space_grant_set'
      subject_id: string
      space_id: string
      level: SpaceLevel | null
    }

/** What commands read and change. */
export interface AccessRecords {
  /**
   * The property is readonly but the array is not: carryOut adds and removes Roles in this very
   * array, so whoever holds a reference to it sees the change.
   */
  readonly roles: Role[]
  readonly spaces: readonly Space[]
  readonly people: readonly Person[]
}

export function roleIn({ roles }: Pick<AccessRecords, 'roles'>, id: string): Role {
  const role = roles.find((each) => each.id === id)
  if (!role) throw notFound('No such Role')
  return role
}

function spaceIn({ spaces }: AccessRecords, id: string): Space {
  const space = spaces.find((each) => each.id === id)
  if (!space) throw notFound('No such Space')
  return space
}

/**
 * Passes on a name and an email address only, so that the rest of the person stays out of the
 * preview.
 */
function personIn({ people }: AccessRecords, id: string) {
  const person = people.find((each) => each.id === id)
  if (!person) throw notFound('No such person')
  return { display_name: person.full_name, email: person.email }
}

/** The Spaces whose level a command changes, by name. */
const spaceChanges = (records: AccessRecords, after: SpaceLevels, before: SpaceLevels = {}) =>
  [...new Set([...Object.keys(before), ...Object.keys(after)])]
    .filter((id) => after[id] !== before[id])
    .map((id) => ({
      space_id: id,
      name: spaceIn(records, id).name,
      from: before[id] ?? null,
      to: after[id] ?? null,
    }))

/** What a command would do, for the person who has to confirm it. */
export function previewOf(command: AccessCommand, records: AccessRecords): Record<string, unknown> {
  const operation = command.kind
  switch (command.kind) {
    case 'role_create': {
      const { capabilities, name, spaces } = command
      // Nothing exists before, so each Space appears with a null start: { A: 'reader' } gives one
      // row from null to reader. An unknown Space id throws here, before anything is created.
      const space_change_rows = spaceChanges(records, spaces)
      return { operation, name, capabilities, space_changes: spaces, space_change_rows }
    }
    case 'direct_space_grant_set': {
      const { level, subject_id } = command
      const { members, name } = spaceIn(records, command.space_id)
      // Looks at direct members only. A level that somebody has through a Role does not show up as
      // the starting point.
      const held = members.find(({ user_id }) => user_id === subject_id)?.role
      const from = held ? LEVEL_OF_ROLE[held] : null
      return { operation, person: personIn(records, subject_id), space_name: name, from, to: level }
    }
    case 'role_membership_set': {
      const role = roleIn(records, command.role_id)
      const { present, subject_id } = command
      return {
        operation,
        ...aboutRole(role),
        person: personIn(records, subject_id),
        present,
        membership_changed: role.members.includes(subject_id) !== present,
        bundle_capability_count: role.capabilities.length,
      }
    }
    case 'role_update':
      return { operation, ...roleChange(roleIn(records, command.role_id), command, records) }
    case 'role_delete':
      // Deleting is shown as a change to nothing: each capability is listed as removed and each
      // Space goes from its level to null.
      return {
        operation,
        ...roleChange(roleIn(records, command.role_id), { capabilities: [], spaces: {} }, records),
      }
  }
}

const aboutRole = ({ id, name }: Role) => ({ role_id: id, current: { id }, name })

function roleChange(role: Role, proposed: Partial<Role>, records: AccessRecords) {
  // What the proposal leaves out falls back to the Role's own value. For capabilities and Spaces
  // that is the same object, which is why the identity checks below report them as unchanged. For
  // Spaces { A: 'reader', B: 'writer' } and a proposal of { A: 'manager' }, the rows are A from
  // reader to manager and B from writer to null.
  const { capabilities = role.capabilities, spaces = role.spaces, name = role.name } = proposed
  return {
    ...aboutRole(role),
    name,
    changed: {
      name: name !== role.name,
      capabilities: capabilities !== role.capabilities,
      spaces: spaces !== role.spaces,
    },
    proposed: { capabilities, spaces },
    capability_changes: {
      added: capabilities.filter((key) => !role.capabilities.includes(key)),
      removed: role.capabilities.filter((key) => !capabilities.includes(key)),
    },
    space_change_rows: spaceChanges(records, spaces, role.spaces),
    affected_member_count: role.members.length,
  }
}

export function carryOut(command: AccessCommand, records: AccessRecords) {
  switch (command.kind) {
    case 'role_create': {
      // The kind belongs to the command, not to the Role, and is dropped before the rest is spread
      // into the new record.
      const { kind: _, ...role } = command
      records.roles.push({ id: newId(), fixed: false, default_key: null, members: [], ...role })
      return
    }
    case 'role_update': {
      const role = roleIn(records, command.role_id)
      // The defaults keep an omitted field from overwriting the Role with undefined. Members and
      // managed_scope are not touched by an update.
      const { name = role.name, capabilities = role.capabilities, spaces = role.spaces } = command
      Object.assign(role, { name, capabilities, spaces })
      return
    }
    case 'role_delete':
      // Removes in place, because the array is shared. roleIn throws for an unknown id, so indexOf
      // cannot yield -1, with which splice would take the last Role.
      records.roles.splice(records.roles.indexOf(roleIn(records, command.role_id)), 1)
      return
    case 'role_membership_set': {
      const role = roleIn(records, command.role_id)
      // Taking the person out first makes the command repeatable: adding a member twice leaves one
      // entry, and removing somebody who is not there changes nothing.
      const others = role.members.filter((id) => id !== command.subject_id)
      role.members = command.present ? [...others, command.subject_id] : others
      return
    }
    case 'direct_space_grant_set': {
      const { level, subject_id } = command
      const space = spaceIn(records, command.space_id)
      const others = space.members.filter(({ user_id }) => user_id !== subject_id)
      // A null level grants nothing, so the earlier entry goes without a replacement. Otherwise
      // the new one takes its place, and a person keeps at most one direct grant per Space.
      const granted = level ? [{ user_id: subject_id, role: ROLE_OF_LEVEL[level] }] : []
      space.members = [...others, ...granted]
    }
  }
}
