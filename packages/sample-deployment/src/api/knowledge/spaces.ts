/*
 * Lists, creates, renames and deletes Spaces, and offers the record and the permission check that
 * other routes use for them. A Space and its contents are tied together by its `code`, which is
 * the first segment of the path of everything in it. Changes to an existing Space start at
 * `managedSpace`, and once the data is changed they are announced to `knowledge`. Creating and
 * deleting also report to `data.access`, since they affect who may reach what.
 */
import { z } from 'zod'
import { spaceRole } from '../../data/knowledge/access.ts'
import { rootOf, type Space } from '../../data/knowledge/nodes.ts'
import type { Data } from '../../data/index.ts'
import type { Person } from '../../data/people.ts'
import { conflict, forbidden, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { flag } from '../../http/schemas.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'

export const memberRole = z.enum(['reader', 'writer', 'admin'])

/** A Space as a person sees it. */
export function spaceRecord(space: Space, user: Person, { person }: Data) {
  // Without a role of their own, people see the Space as a reader with company-wide access.
  const own = spaceRole(space, user.id)
  return {
    id: space.id,
    name: space.name,
    code: space.code,
    path: space.code,
    role: own ?? 'reader',
    accessSource: own ? 'ordinary' : 'company_wide',
    audience: space.audience,
    ...(space.audience === 'deployment' ? { everyoneRole: space.everyone_role } : {}),
    members: space.members.map(({ user_id, role }) => ({
      userId: user_id,
      email: person(user_id).email,
      role,
    })),
  }
}

/** A Space that this person may change. */
export function managedSpace(id: string, user: Person, { knowledge }: Data): Space {
  const space = knowledge.spaces.find((each) => each.id === id)
  // Somebody without a role gets the same answer as for an unknown id. Only those with a role
  // below admin learn that it is forbidden.
  if (!space || !spaceRole(space, user.id)) throw notFound('No such Space')
  if (spaceRole(space, user.id) !== 'admin') throw forbidden('Only its managers may change a Space')
  return space
}

/** A name as the first segment of paths: "Brand studio" becomes "brand-studio". */
const codeFor = (name: string) =>
  name
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '') || newId()

export function spaceRoutes({ signedIn }: Routes, { data }: World) {
  const { knowledge } = data

  function requireFreeName(name: string, except?: Space) {
    // `except` is compared by identity, so a Space can be renamed to its own name in other
    // capitals.
    const taken = knowledge.spaces.some(
      (space) => space !== except && space.name.toLowerCase() === name.trim().toLowerCase(),
    )
    if (taken) throw conflict(`A Space named "${name.trim()}" already exists`)
  }

  signedIn.get(
    '/knowledge/folders',
    { query: z.strictObject({ companyWide: flag.optional() }) },
    ({ query, user }) => {
      // Asking for all Spaces is not enough: without the right to read company-wide, the list
      // quietly shrinks to the person's own.
      const showsAll = query.companyWide && knowledge.mayReadCompanyWide(user)
      const spaces = knowledge.spaces.filter((space) => showsAll || spaceRole(space, user.id))
      return { folders: spaces.map((space) => spaceRecord(space, user, data)) }
    },
  )

  const newSpace = z.strictObject({
    name: z.string().trim().min(1, 'Name the Space'),
    audience: z.enum(['members', 'deployment']),
    members: z.array(z.strictObject({ userId: z.string(), role: memberRole })).optional(),
  })
  signedIn.post('/knowledge/folders', { body: newSpace }, ({ body, user }) => {
    requireFreeName(body.name)
    // The creator is taken out here because they are added as admin below, and would otherwise be
    // listed twice.
    const members = (body.members ?? [])
      .filter(({ userId }) => userId !== user.id)
      .map(({ role, userId }) => ({ user_id: data.person(userId).id, role }))
    const code = codeFor(body.name)
    // Different names can give the same code: "Brand studio" and "Brand-studio" both become
    // "brand-studio". The second then gets a hyphen and four characters of a new id, so that their
    // paths stay apart.
    const isTaken = knowledge.nodes.some(({ path }) => path === code)
    const space: Space = {
      id: newId(),
      name: body.name,
      code: isTaken ? `${code}-${newId().slice(0, 4)}` : code,
      audience: body.audience,
      everyone_role: 'reader',
      members: [{ user_id: user.id, role: 'admin' }, ...members],
      granted_by_roles: [],
    }
    knowledge.spaces.push(space)
    knowledge.create({ kind: 'folder', path: space.code }, user)
    knowledge.announceSpace(space, 'created')
    data.access.changed(user, 'space.created', space.id)
    return spaceRecord(space, user, data)
  })

  const renamed = z.strictObject({ name: z.string().trim().min(1, 'Name the Space') })
  signedIn.patch('/knowledge/folders/:folderId', { body: renamed }, ({ body, param, user }) => {
    const space = managedSpace(param('folderId'), user, data)
    requireFreeName(body.name, space)
    // Only the name changes. The code stays, so existing paths still hold.
    space.name = body.name
    knowledge.announceSpace(space, 'changed')
    return spaceRecord(space, user, data)
  })
  signedIn.delete('/knowledge/folders/:folderId', {}, ({ param, user }) => {
    const space = managedSpace(param('folderId'), user, data)
    knowledge.spaces.splice(knowledge.spaces.indexOf(space), 1)
    // Everything whose path begins with this code goes, including the root folder made with the
    // Space.
    knowledge.nodes = knowledge.nodes.filter(({ path }) => rootOf(path) !== space.code)
    // Roles refer to Spaces by id, both as keys and in their managed scope, so both are cleared.
    for (const role of data.access.roles) {
      delete role.spaces[space.id]
      role.managed_scope = role.managed_scope.filter((id) => id !== space.id)
    }
    knowledge.announceSpace(space, 'deleted')
    data.access.changed(user, 'space.deleted', space.id)
  })
}
