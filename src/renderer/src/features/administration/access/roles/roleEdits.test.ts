/*
 * Checks who may change a Role or its members, and how edits captured against one state of a Role
 * are laid over a later one. The functions under test are pure, so small builders supply the Role,
 * the person's own access and their profile, and each case varies only what it is about.
 */
import { expect, it } from 'vitest'
import type {
  AccessProfile,
  AccessRole,
  OwnAccess,
} from '@renderer/services/loomwell/access/accessRecords'
import { canChangeMembers, canEditRoleDefinition } from './roleAuthority'
import {
  areEditsAllowed,
  captureCapabilities,
  captureSpaces,
  noEdits,
  withEdits,
} from './roleEdits'

/**
 * The changes replace whole fields: role({ capabilities: [] }) still has its Sales grant.
 */
const role = (changes: Partial<AccessRole> = {}): AccessRole => ({
  id: 'field',
  name: 'Field',
  capabilities: ['view_usage'],
  spaces: [{ space_id: 'sales', name: 'Sales', level: 'reader' }],
  ...changes,
})
const profile = (...capabilities: string[]): AccessProfile => ({
  phase: 'active',
  revision: 7,
  capabilities,
})
const superAdmin = { id: 'super', name: 'Super Admin', fixed: true, default_key: 'super_admin' }
/**
 * Makes somebody the manager of each listed Space; the further arguments are the Roles that they
 * hold.
 */
const manages = (spaces: string[], ...roles: OwnAccess['roles']): OwnAccess => ({
  subject_id: 'me',
  roles,
  spaces: spaces.map((id) => ({ space_id: id, name: id, level: 'manager' })),
})
const all = profile('manage_roles', 'view_usage')
/**
 * Without manage_roles, only a Role that has no capabilities can be changed.
 */
const bare = role({ capabilities: [] })

// Each row gives the target Role, the person's own access, their profile and the answer. One
// answer serves both functions, because for a Role that is not fixed canChangeMembers comes down
// to canEditRoleDefinition.
it.each([
  ['with a right to all of it', role(), manages(['sales']), all, true],
  ['but not of another Space', role(), manages(['board']), all, false],
  [
    'but not with a right that they lack',
    role(),
    manages(['sales']),
    profile('manage_roles'),
    false,
  ],
  ['for their Space, without managing Roles', bare, manages(['sales']), profile(), true],
  ['but not where it allows something', role(), manages(['sales']), profile('view_usage'), false],
  ['but not their own rights', role(), manages(['sales'], role()), all, false],
  ['also their own, as a Super Admin', role(), manages(['sales'], role(), superAdmin), all, true],
  ['unless the deployment says no', role({ can_maintain: false }), manages(['sales']), all, false],
])('lets somebody change a Role %s', (_, target, own, rights, expected) => {
  expect(canEditRoleDefinition(target, own, rights)).toBe(expected)
  expect(canChangeMembers(target, own, rights)).toBe(expected)
})

it('lets only a Super Admin make others one', () => {
  const fixed = role({ ...superAdmin, spaces: [] })
  expect(canChangeMembers(fixed, manages([], superAdmin), all)).toBe(true)
  expect(canChangeMembers(fixed, manages(['sales']), all)).toBe(false)
  // Even a Super Admin can't change the definition, since fixed rules that out before any right is
  // looked at.
  expect(canEditRoleDefinition(fixed, manages([], superAdmin), all)).toBe(false)
})

it('puts edits on top of what somebody else has changed meanwhile', () => {
  const before = role()
  const wanted = [{ space_id: 'board', name: 'Board', level: 'writer' }]
  // The edits now hold view_usage as false, manage_email as true, Board as writer and Sales as
  // null, because the wanted list leaves Sales out.
  const edits = captureSpaces(
    captureCapabilities(noEdits(before, 7, 'spaces'), before, ['manage_email']),
    before,
    wanted,
  )
  expect(withEdits(before, edits)).toEqual({ capabilities: ['manage_email'], spaces: wanted })

  const people = { space_id: 'people', name: 'People', level: 'reader' }
  // The capability manage_users and the grant for People are unknown to the edits, so both have to
  // survive them.
  const now = role({
    capabilities: ['view_usage', 'manage_users'],
    spaces: [...before.spaces, people],
  })
  expect(withEdits(now, edits)).toEqual({
    capabilities: ['manage_users', 'manage_email'],
    spaces: [people, ...wanted],
  })
  const own = manages(['sales', 'board', 'people'])
  const rights = profile('manage_roles', 'view_usage', 'manage_users', 'manage_email')
  expect(areEditsAllowed(edits, now, own, rights)).toBe(true)
  // Sales and People are managed, so the Role itself could be changed; it is the added Board grant
  // that fails.
  expect(areEditsAllowed(edits, now, manages(['sales', 'people']), rights)).toBe(false)
})
