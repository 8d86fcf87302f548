/*
 * Shows access from both ends: what a person may do, and who may do something in a Space. accessOf
 * builds the person's side for their own page and for the lookup by others. knownSpaces decides
 * which Spaces a caller learns of, and both Space routes start from it, so the list and the
 * assignments agree on what is visible.
 */
import { z } from 'zod'
import { LEVEL_OF_ROLE } from '../../data/access/roles.ts'
import { spaceRole } from '../../data/knowledge/access.ts'
import type { Person } from '../../data/people.ts'
import { notFound } from '../../http/errors.ts'
import { pageAt, positions } from '../../http/paging.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'
import { accountRecord, matches, search } from './search.ts'

/**
 * Holding either one opens other people's access and makes every Space known.
 */
const READERS = ['manage_roles', 'view_access'] as const

/** What somebody may do, and who may do something in a Space. */
export function subjectRoutes({ holding, signedIn }: Routes, { data, settings }: World) {
  const { access, knowledge } = data

  signedIn.get('/access/profile', {}, ({ user }) => ({
    phase: settings.accessManagement,
    revision: access.revision(),
    capabilities: access.capabilitiesOf(user),
    administration_entry: access.mayLook(user),
  }))

  // Roles are found through their member lists. The levels in Spaces come from spaceRole, and a
  // Space where that gives nothing is left out.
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
  signedIn.get('/access/me', {}, ({ user }) => accessOf(user))
  holding(...READERS).get('/access/subjects/:subjectId', {}, ({ param }) => {
    const person = data.person(param('subjectId'))
    const { email, full_name, is_active } = person
    // The name falls back to the e-mail address only when full_name is null or undefined; an empty
    // name would stay empty.
    return {
      ...accessOf(person),
      subject: { display_name: full_name ?? email, email, active: is_active },
      capabilities: access.capabilitiesOf(person),
    }
  })

  /** Whoever may look into access knows of every Space, others of those that they can enter. */
  const knownSpaces = (user: Person) =>
    knowledge.spaces.filter((space) => spaceRole(space, user.id) || access.allows(user, READERS))

  // Turns the text "false" into a real false. As a plain string it would count as true in the
  // filter below.
  const spaceQuery = search.extend({
    grantable_only: z.stringbool({ truthy: ['true'], falsy: ['false'] }).optional(),
  })
  signedIn.get('/access/spaces', { query: spaceQuery }, ({ query, user }) => {
    // grantable_only looks at the caller's own role in the Space. Somebody who knows a Space only
    // through a READERS capability does not get it in that list.
    const spaces = knownSpaces(user)
      .filter(({ name }) => matches(query.q, name))
      .filter((space) => !query.grantable_only || spaceRole(space, user.id) === 'admin')
    return pageAt(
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
  signedIn.get('/access/spaces/:spaceId/assignments', { query: positions }, (call) => {
    const space = knownSpaces(call.user).find(({ id }) => id === call.param('spaceId'))
    // A Space that does not exist and one that the caller may not know of get the same answer, so
    // the answer does not tell them apart.
    if (!space) throw notFound('No such Space')
    // Roles without a level in this Space yield nothing.
    const byRole = access.roles.flatMap(({ id, name, spaces }) => {
      const level = spaces[space.id]
      return level ? [{ kind: 'role', role_id: id, role_name: name, level }] : []
    })
    const direct = space.members.map(({ role, user_id }) => {
      // Takes id out of the record to return it as user_id, beside the role_id of the other kind;
      // subject_id stays in the rest.
      const { id, ...person } = accountRecord(data.person(user_id))
      return { kind: 'direct', user_id: id, ...person, level: LEVEL_OF_ROLE[role] }
    })
    // Both kinds are joined before paging, role grants first, so one run of pages covers them and
    // a page can hold the end of one and the start of the other.
    return pageAt([...byRole, ...direct], call.query)
  })
}
