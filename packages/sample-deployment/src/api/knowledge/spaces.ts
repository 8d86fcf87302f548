import { z } from 'zod'
import { spaceRole } from '../../data/knowledge/access.ts'
import type { Space, SpaceRole } from '../../data/knowledge/nodes.ts'
import type { Person } from '../../data/people.ts'
import { conflict, forbidden, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { flag } from '../../http/schemas.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'

const role = z.enum(['reader', 'writer', 'admin'])

/** A name as the first segment of paths: "Brand studio" becomes "brand-studio". */
const codeFor = (name: string) =>
  name
    .normalize('NFD')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '') || newId()

export function spaceRoutes({ signedIn }: Routes, { data, settings }: World) {
  const { knowledge } = data

  const spaceRecord = (space: Space, user: Person) => {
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
        email: data.person(user_id).email,
        role,
      })),
    }
  }
  function managed(id: string, user: Person): Space {
    const space = knowledge.spaces.find((each) => each.id === id)
    if (!space || !spaceRole(space, user.id)) throw notFound('No such Space')
    if (spaceRole(space, user.id) !== 'admin')
      throw forbidden('Only its managers may change a Space')
    return space
  }
  function requireFreeName(name: string, except?: Space) {
    const taken = knowledge.spaces.some(
      (space) => space !== except && space.name.toLowerCase() === name.trim().toLowerCase(),
    )
    if (taken) throw conflict(`A Space named "${name.trim()}" already exists`)
  }
  /** Gives somebody a role in a Space, or takes it away. */
  function setMember(space: Space, userId: string, newRole: SpaceRole | null, actor: Person) {
    const others = space.members.filter(({ user_id }) => user_id !== userId)
    space.members = newRole ? [...others, { user_id: userId, role: newRole }] : others
    knowledge.announceSpaces(space, 'changed')
    data.access.changed(actor, 'space.member_changed', space.id)
  }

  signedIn.get(
    '/knowledge/folders',
    { query: z.strictObject({ companyWide: flag.optional() }) },
    ({ query, user }) => ({
      folders: knowledge.spaces
        .filter(
          (space) => spaceRole(space, user.id) || (query.companyWide && settings.companyWideSearch),
        )
        .map((space) => spaceRecord(space, user)),
    }),
  )

  const newSpace = z.strictObject({
    name: z.string().trim().min(1, 'Name the Space'),
    audience: z.enum(['members', 'deployment']),
    members: z.array(z.strictObject({ userId: z.string(), role })).optional(),
  })
  signedIn.post('/knowledge/folders', { body: newSpace }, ({ body, user }) => {
    requireFreeName(body.name)
    const space: Space = {
      id: newId(),
      name: body.name,
      code: codeFor(body.name),
      audience: body.audience,
      everyone_role: 'reader',
      members: [
        { user_id: user.id, role: 'admin' },
        ...(body.members ?? []).map((member) => ({ user_id: member.userId, role: member.role })),
      ],
      granted_by_roles: [],
    }
    knowledge.spaces.push(space)
    knowledge.create({ kind: 'folder', path: space.code }, user)
    knowledge.announceSpaces(space, 'created')
    return spaceRecord(space, user)
  })

  const renamed = z.strictObject({ name: z.string().trim().min(1, 'Name the Space') })
  signedIn.patch('/knowledge/folders/:folderId', { body: renamed }, ({ body, param, user }) => {
    const space = managed(param('folderId'), user)
    requireFreeName(body.name, space)
    space.name = body.name
    knowledge.announceSpaces(space, 'changed')
    return spaceRecord(space, user)
  })
  signedIn.delete('/knowledge/folders/:folderId', {}, ({ param, user }) => {
    const space = managed(param('folderId'), user)
    knowledge.spaces.splice(knowledge.spaces.indexOf(space), 1)
    knowledge.nodes = knowledge.nodes.filter(
      ({ path }) => path !== space.code && !path.startsWith(`${space.code}/`),
    )
    knowledge.announceSpaces(space, 'deleted')
  })

  signedIn.put(
    '/knowledge/folders/:folderId/everyone',
    { body: z.strictObject({ role: z.enum(['reader', 'writer']) }) },
    ({ body, param, user }) => {
      const space = managed(param('folderId'), user)
      if (space.audience !== 'deployment') throw conflict('This Space is not open to everyone')
      space.everyone_role = body.role
      knowledge.announceSpaces(space, 'changed')
      return spaceRecord(space, user)
    },
  )
  signedIn.put(
    '/knowledge/folders/:folderId/members/by-email',
    { body: z.strictObject({ email: z.string(), role }) },
    ({ body, param, user }) => {
      const space = managed(param('folderId'), user)
      const person = data.people.find(({ email }) => email === body.email.trim().toLowerCase())
      if (!person) throw notFound('Nobody here has this e-mail address')
      setMember(space, person.id, body.role, user)
      return spaceRecord(space, user)
    },
  )
  signedIn.put(
    '/knowledge/folders/:folderId/members/:userId',
    { body: z.strictObject({ role }) },
    ({ body, param, user }) => {
      const space = managed(param('folderId'), user)
      setMember(space, data.person(param('userId')).id, body.role, user)
      return spaceRecord(space, user)
    },
  )
  signedIn.delete('/knowledge/folders/:folderId/members/:userId', {}, ({ param, user }) => {
    setMember(managed(param('folderId'), user), param('userId'), null, user)
  })
}
