import { z } from 'zod'
import { removeAccount } from '../../admission.ts'
import type { Person } from '../../data/people.ts'
import { invalid } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

/** Accounts in a deployment whose roles still decide who may do what. */
export function userRoutes({ administrators, signedIn }: Routes, world: World) {
  const { data, sessions } = world

  const userRow = (person: Person) => ({
    id: person.id,
    email: person.email,
    full_name: person.full_name,
    role: person.role,
    is_active: person.is_active,
    can_manage: person.role !== 'super_admin',
    joined_at: person.created_at,
    last_active_at: null,
    invited_by: null,
  })
  // Whoever manages a document looks people up here to grant them access.
  signedIn.get('/admin/users', {}, () => data.people.map(userRow))
  administrators.patch(
    '/admin/users/:userId/role',
    { body: z.strictObject({ role: z.enum(['member', 'admin', 'super_admin']) }) },
    ({ body, param }) => userRow(Object.assign(data.person(param('userId')), body)),
  )
  administrators.post('/admin/users/:userId/deactivate', {}, ({ param, user }) => {
    const person = data.person(param('userId'))
    if (person === user) throw invalid('userId', 'You cannot deactivate yourself')
    person.is_active = false
    sessions.revokeUser(person.id)
    return userRow(person)
  })
  administrators.delete('/admin/users/:userId', {}, ({ param, user }) => {
    const person = data.person(param('userId'))
    if (person === user) throw invalid('userId', 'You cannot delete your own account')
    removeAccount(world, person)
  })
  administrators.post(
    '/admin/users/:userId/password',
    { body: z.strictObject({ new_password: z.string().min(8) }) },
    ({ body, param }) => {
      data.person(param('userId')).password = body.new_password
    },
  )
}
