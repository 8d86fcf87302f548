import { z } from 'zod'
import { removeAccount } from '../../admission.ts'
import type { Person } from '../../data/people.ts'
import { invalid } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'
import { accountRecord, findAccounts, pageOf, searchPage, type AccessGate } from './gate.ts'

export function accountRoutes({ signedIn }: Routes, world: World, admit: AccessGate) {
  const { data, mail, sessions, settings } = world
  const { access, people } = data

  signedIn.get('/access/people', { query: searchPage }, ({ query, user }) => {
    admit(user)
    const active = people.filter(({ is_active }) => is_active)
    return pageOf(findAccounts(active, query.q), query)
  })
  signedIn.get('/access/accounts', { query: searchPage }, ({ query, user }) => {
    admit(user, 'manage_users')
    return pageOf(findAccounts(people, query.q), query)
  })

  const actions: Record<string, (person: Person) => void> = {
    deactivate(person) {
      person.is_active = false
      sessions.revokeUser(person.id)
    },
    reactivate(person) {
      person.is_active = true
    },
    'password-reset': ({ email }) =>
      mail.send({
        to: email,
        subject: `Choose a new ${settings.name} password`,
        text: 'An administrator asks you to choose a new password. Use "Forgot password?" on the sign-in screen.',
        code: null,
      }),
  }
  for (const [action, act] of Object.entries(actions)) {
    signedIn.post(`/access/accounts/:userId/${action}`, {}, ({ param, user }) => {
      admit(user, 'manage_users')
      const person = data.person(param('userId'))
      act(person)
      access.changed(user, `account.${action}`, person.id)
      return accountRecord(person)
    })
  }
  const newPassword = z.strictObject({ new_password: z.string().min(8) })
  signedIn.post(
    '/access/accounts/:userId/password',
    { body: newPassword },
    ({ body, param, user }) => {
      admit(user, 'manage_users')
      const person = data.person(param('userId'))
      person.password = body.new_password
      return accountRecord(person)
    },
  )
  signedIn.delete('/access/accounts/:userId', {}, ({ param, user }) => {
    admit(user, 'manage_users')
    const person = data.person(param('userId'))
    if (person === user) throw invalid('userId', 'You cannot delete your own account')
    removeAccount(world, person)
    access.changed(user, 'account.delete', person.id)
    return accountRecord(person)
  })
}
