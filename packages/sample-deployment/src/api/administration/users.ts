/*
 * Lists accounts and lets managers change their role, deactivate them, remove them or set a
 * password. Each change gets its account through `managed`, which throws unless the caller may
 * manage it, so the handlers touch nothing before that check has passed.
 */
import { z } from 'zod'
import { removeAccount } from '../../accounts.ts'
import type { Person, WorkspaceRole } from '../../data/people.ts'
import { forbidden, invalid } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'
import { requireLongPassword } from '../auth/passwords.ts'

/**
 * The order is the ranking: a later role stands above an earlier one, and the checks compare
 * positions in this list.
 */
const RANKS: readonly WorkspaceRole[] = ['member', 'admin', 'super_admin']
const role = z.enum(RANKS)
const rankOf = (person: Person) => RANKS.indexOf(person.role)

/** Accounts in a deployment whose roles still decide who may do what. */
export function userRoutes({ holding, signedIn }: Routes, world: World) {
  const { data, sessions } = world
  const managers = holding('manage_users')

  // Equal rank is enough, so an admin manages another admin but not a super admin. Members have to
  // be excluded by name, because two members are of equal rank too.
  const mayManage = (user: Person, person: Person) =>
    user !== person && user.role !== 'member' && rankOf(user) >= rankOf(person)
  // Takes the account first and the caller second, the reverse of `mayManage`. Both are of one
  // type, so the compiler would not notice a swap.
  const userRow = (person: Person, user: Person) => ({
    id: person.id,
    email: person.email,
    full_name: person.full_name,
    role: person.role,
    is_active: person.is_active,
    can_manage: mayManage(user, person),
    joined_at: person.created_at,
    last_active_at: null,
    invited_by: null,
  })
  function managed(id: string, user: Person): Person {
    const person = data.person(id)
    // `mayManage` would refuse this as well, but checking it first gives the caller the more
    // precise message.
    if (person === user) throw invalid('userId', 'This is your own account')
    if (!mayManage(user, person)) throw forbidden('You cannot manage this account')
    return person
  }

  // Whoever manages a document looks people up here to grant them access.
  signedIn.get('/admin/users', {}, ({ user }) => data.people.map((each) => userRow(each, user)))
  managers.patch(
    '/admin/users/:userId/role',
    { body: z.strictObject({ role }) },
    ({ body, param, user }) => {
      const person = managed(param('userId'), user)
      // Without this an admin could raise another account to super admin. It runs before the
      // assignment, so a refusal leaves the role as it was.
      if (RANKS.indexOf(body.role) > rankOf(user)) throw forbidden('This role is above your own')
      return userRow(Object.assign(person, body), user)
    },
  )
  managers.post('/admin/users/:userId/deactivate', {}, ({ param, user }) => {
    const person = managed(param('userId'), user)
    person.is_active = false
    sessions.revokeUser(person.id)
    return userRow(person, user)
  })
  managers.delete('/admin/users/:userId', {}, ({ param, user }) =>
    removeAccount(world, managed(param('userId'), user)),
  )
  managers.post(
    '/admin/users/:userId/password',
    { body: z.strictObject({ new_password: z.string() }) },
    ({ body, param, user }) => {
      const person = managed(param('userId'), user)
      // Checked before the assignment, so that a refused password does not replace the present
      // one.
      requireLongPassword(body.new_password, 'new_password')
      person.password = body.new_password
    },
  )
}
