/*
 * Registers the listing and administration of accounts. Reading active people needs only a
 * session, while the other routes hang on the router for holders of manage_users. Changes pass
 * through otherThan, which finds the person and turns away the caller's own id, and answer with
 * accountRecord. Deletion takes two requests, as an account must be deactivated first.
 */
import { z } from 'zod'
import { removeAccount } from '../../accounts.ts'
import type { Person } from '../../data/people.ts'
import { conflict, invalid } from '../../http/errors.ts'
import { pageAt } from '../../http/paging.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'
import { requireLongPassword } from '../auth/passwords.ts'
import { accountRecord, findAccounts, search } from './search.ts'

export function accountRoutes({ holding, signedIn }: Routes, world: World) {
  const { data, mail, sessions, settings } = world
  const { access, people } = data
  const managers = holding('manage_users')

  signedIn.get('/access/people', { query: search }, ({ query }) => {
    const active = people.filter(({ is_active }) => is_active)
    return pageAt(findAccounts(active, query.q), query)
  })
  managers.get('/access/accounts', { query: search }, ({ query }) =>
    pageAt(findAccounts(people, query.q), query),
  )

  /** Whose account is changed; nobody locks themselves out. */
  function otherThan(user: Person, id: string): Person {
    if (id === user.id) throw invalid('userId', 'This is your own account')
    return data.person(id)
  }
  // Each key becomes the last part of a route and, after "account.", the name passed to
  // access.changed. Renaming a key therefore changes both.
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
    managers.post(`/access/accounts/:userId/${action}`, {}, ({ param, user }) => {
      const person = otherThan(user, param('userId'))
      act(person)
      access.changed(user, `account.${action}`, person.id)
      return accountRecord(person)
    })
  }
  managers.post(
    '/access/accounts/:userId/password',
    { body: z.strictObject({ new_password: z.string() }) },
    ({ body, param, user }) => {
      const person = otherThan(user, param('userId'))
      // Has to run before the assignment, so that a password it rejects does not replace the
      // current one.
      requireLongPassword(body.new_password, 'new_password')
      person.password = body.new_password
      return accountRecord(person)
    },
  )
  managers.delete('/access/accounts/:userId', {}, ({ param, user }) => {
    const person = otherThan(user, param('userId'))
    // An active account is refused with a conflict before removeAccount runs.
    if (person.is_active) throw conflict('Deactivate the account first')
    removeAccount(world, person)
    // The person object is still held here after its removal from the data, so its id and record
    // remain available.
    access.changed(user, 'account.delete', person.id)
    return accountRecord(person)
  })
}
