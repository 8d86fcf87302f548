import { capabilityCatalogue, type Role } from '../../data/access/roles.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'
import { findAccounts, matches, pageOf, searchPage, type AccessGate } from './gate.ts'

const identity = ({ id, name, fixed, default_key }: Role) => ({ id, name, fixed, default_key })

export function roleRoutes({ signedIn }: Routes, { data }: World, admit: AccessGate) {
  const { access, knowledge, people } = data

  signedIn.get('/access/capabilities', {}, ({ user }) => {
    admit(user)
    return capabilityCatalogue
  })
  signedIn.get('/access/roles', { query: searchPage }, ({ query, user }) => {
    admit(user, 'manage_roles', 'view_access')
    const found = access.roles.filter(({ name }) => matches(query.q, name))
    return pageOf(
      found.map((role) => ({
        ...identity(role),
        space_count: Object.keys(role.spaces).length,
        capability_count: role.capabilities.length,
      })),
      query,
    )
  })
  signedIn.get('/access/roles/:roleId', {}, ({ param, user }) => {
    admit(user, 'manage_roles', 'view_access')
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
  signedIn.get('/access/roles/:roleId/members', { query: searchPage }, (call) => {
    admit(call.user, 'manage_roles', 'view_access')
    const { members } = access.role(call.param('roleId'))
    const holders = people.filter(({ id }) => members.includes(id))
    return pageOf(findAccounts(holders, call.query.q), call.query)
  })
}
