import { capabilityCatalogue, type Role } from '../../data/access/roles.ts'
import { pageAt } from '../../http/paging.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'
import { findAccounts, matches, search } from './search.ts'

const identity = ({ id, name, fixed, default_key }: Role) => ({ id, name, fixed, default_key })

export function roleRoutes({ holding, signedIn }: Routes, { data }: World) {
  const { access, knowledge, people } = data
  const readers = holding('manage_roles', 'view_access')

  signedIn.get('/access/capabilities', {}, () => capabilityCatalogue)
  readers.get('/access/roles', { query: search }, ({ query }) => {
    const found = access.roles.filter(({ name }) => matches(query.q, name))
    return pageAt(
      found.map((role) => ({
        ...identity(role),
        space_count: Object.keys(role.spaces).length,
        capability_count: role.capabilities.length,
      })),
      query,
    )
  })
  readers.get('/access/roles/:roleId', {}, ({ param }) => {
    const role = access.role(param('roleId'))
    return {
      ...identity(role),
      capabilities: role.capabilities,
      spaces: knowledge.spaces.flatMap(({ id, name }) => {
        const level = role.spaces[id]
        return level ? [{ space_id: id, name, level }] : []
      }),
      member_count: role.members.length,
      can_maintain: !role.fixed,
      spaces_complete: true,
    }
  })
  readers.get('/access/roles/:roleId/members', { query: search }, (call) => {
    const { members } = access.role(call.param('roleId'))
    const holders = people.filter(({ id }) => members.includes(id))
    return pageAt(findAccounts(holders, call.query.q), call.query)
  })
}
