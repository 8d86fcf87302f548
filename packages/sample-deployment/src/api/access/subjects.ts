import { LEVEL_OF_ROLE } from '../../data/access/roles.ts'
import { spaceRole } from '../../data/knowledge/access.ts'
import type { Person } from '../../data/people.ts'
import { notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { flag } from '../../http/schemas.ts'
import type { World } from '../../world.ts'
import { accountRecord, matches, page, pageOf, searchPage, type AccessGate } from './gate.ts'

/** What somebody may do, and who may do something in a Space. */
export function subjectRoutes({ signedIn }: Routes, world: World, admit: AccessGate) {
  const { data, settings } = world
  const { access, knowledge } = data

  signedIn.get('/access/profile', {}, ({ user }) => {
    admit(user)
    const capabilities = access.capabilitiesOf(user)
    return {
      phase: settings.accessManagement,
      revision: access.revision(),
      capabilities,
      administration_entry: capabilities.some((key) => key.startsWith('manage_')),
    }
  })

  function accessOf(person: Person) {
    const roles = access.roles.filter(({ members }) => members.includes(person.id))
    return {
      subject_id: person.id,
      roles: roles.map(({ id, name, default_key, fixed }) => ({ id, name, default_key, fixed })),
      spaces: knowledge.spaces.flatMap((space) => {
        const role = spaceRole(space, person.id)
        return role ? [{ space_id: space.id, name: space.name, level: LEVEL_OF_ROLE[role] }] : []
      }),
    }
  }
  signedIn.get('/access/me', {}, ({ user }) => {
    admit(user)
    return accessOf(user)
  })
  signedIn.get('/access/subjects/:subjectId', {}, ({ param, user }) => {
    admit(user, 'view_access', 'manage_roles')
    const person = data.person(param('subjectId'))
    const { email, full_name, is_active } = person
    return {
      ...accessOf(person),
      subject: { display_name: full_name ?? email, email, active: is_active },
      capabilities: access.capabilitiesOf(person),
    }
  })

  const spaceQuery = searchPage.extend({ grantable_only: flag.optional() })
  signedIn.get('/access/spaces', { query: spaceQuery }, ({ query, user }) => {
    admit(user)
    const spaces = knowledge.spaces
      .filter(({ name }) => matches(query.q, name))
      .filter((space) => !query.grantable_only || spaceRole(space, user.id) === 'admin')
    return pageOf(
      spaces.map(({ id, name, audience, members }) => ({
        id,
        name,
        audience,
        direct_manager_count: members.filter(({ role }) => role === 'admin').length,
        role_grant_count: access.roles.filter(({ spaces }) => id in spaces).length,
      })),
      query,
    )
  })
  signedIn.get('/access/spaces/:spaceId/assignments', { query: page }, ({ param, query, user }) => {
    admit(user)
    const space = knowledge.spaces.find(({ id }) => id === param('spaceId'))
    if (!space) throw notFound('No such Space')
    const byRole = access.roles.flatMap(({ id, name, spaces }) => {
      const level = spaces[space.id]
      return level ? [{ kind: 'role', role_id: id, role_name: name, level }] : []
    })
    const direct = space.members.map(({ role, user_id }) => {
      const { id, ...person } = accountRecord(data.person(user_id))
      return { kind: 'direct', user_id: id, ...person, level: LEVEL_OF_ROLE[role] }
    })
    return pageOf([...byRole, ...direct], query)
  })
}
