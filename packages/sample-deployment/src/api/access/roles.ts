/*
 * Answers questions about roles: the catalogue of capabilities, the list of roles, one role in
 * full, and its members. The catalogue is open to anybody signed in, while the other routes call
 * requireSight before they read a role. Both lists narrow by the search text first and page
 * afterwards, so pages count only what matched.
 */
import { capabilityCatalogue, type Role } from '../../data/access/roles.ts'
import { pageAt } from '../../http/paging.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'
import { findAccounts, matches, search } from './search.ts'
import { requireSight } from './sight.ts'

const identity = ({ id, name, fixed, default_key }: Role) => ({ id, name, fixed, default_key })

export function roleRoutes({ signedIn }: Routes, { data }: World) {
  const { access, knowledge, people } = data

  signedIn.get('/access/capabilities', {}, () => capabilityCatalogue)
  signedIn.get('/access/roles', { query: search }, ({ query, user }) => {
    requireSight(access, user)
    // Being allowed to look does not include the number of capabilities. Null marks a hidden
    // number, which 0 would not.
    const seesCapabilities = access.allows(user, ['manage_roles', 'view_access'])
    const found = access.roles.filter(({ name }) => matches(query.q, name))
    return pageAt(
      found.map((role) => ({
        ...identity(role),
        space_count: Object.keys(role.spaces).length,
        capability_count: seesCapabilities ? role.capabilities.length : null,
      })),
      query,
    )
  })
  signedIn.get('/access/roles/:roleId', {}, ({ param, user }) => {
    requireSight(access, user)
    const role = access.role(param('roleId'))
    return {
      ...identity(role),
      capabilities: role.capabilities,
      spaces: knowledge.spaces.flatMap(({ id, name }) => {
        // A Space in which the role has no level yields an empty array and drops out; the rest
        // keep the order of knowledge.spaces.
        const level = role.spaces[id]
        return level ? [{ space_id: id, name, level }] : []
      }),
      member_count: role.members.length,
      can_maintain: access.authorityOf(user).overRole(role),
      spaces_complete: true,
    }
  })
  signedIn.get('/access/roles/:roleId/members', { query: search }, (call) => {
    requireSight(access, call.user)
    const { members } = access.role(call.param('roleId'))
    // Filtering people instead of mapping the ids keeps the order of people, and an id without a
    // person adds nothing.
    const holders = people.filter(({ id }) => members.includes(id))
    return pageAt(findAccounts(holders, call.query.q), call.query)
  })
}
