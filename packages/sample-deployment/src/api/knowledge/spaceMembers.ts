/*
 * Changes who belongs to a Space and which role everybody else has there. Each handler first gets
 * the Space from `managedSpace`, which refuses people who do not manage it. Changes to single
 * members then run through `setMember`, which keeps at least one admin and announces the result.
 */
import { z } from 'zod'
import type { Space, SpaceRole } from '../../data/knowledge/nodes.ts'
import type { Person } from '../../data/people.ts'
import { conflict, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'
import { managedSpace, memberRole, spaceRecord } from './spaces.ts'

/** Who belongs to a Space, and what everybody else may do there. */
export function spaceMemberRoutes({ signedIn }: Routes, { data }: World) {
  const { knowledge } = data

  /** Gives somebody a role in a Space, or takes it away. */
  function setMember(space: Space, userId: string, newRole: SpaceRole | null, actor: Person) {
    // Taking the old entry out first leaves one entry per person, so the same call adds a member
    // or changes a role.
    const others = space.members.filter(({ user_id }) => user_id !== userId)
    const members = newRole ? [...others, { user_id: userId, role: newRole }] : others
    // Checked on the new list before it is stored, so a refusal leaves the Space as it was. A sole
    // admin who asks to become a writer gets this conflict.
    if (!members.some(({ role }) => role === 'admin')) {
      throw conflict('A Space needs somebody who manages it')
    }
    space.members = members
    knowledge.announceSpace(space, 'changed', userId)
    data.access.changed(actor, 'space.member_changed', space.id)
  }

  signedIn.put(
    '/knowledge/folders/:folderId/everyone',
    { body: z.strictObject({ role: z.enum(['reader', 'writer']) }) },
    ({ body, param, user }) => {
      const space = managedSpace(param('folderId'), user, data)
      if (space.audience !== 'deployment') throw conflict('This Space is not open to everyone')
      space.everyone_role = body.role
      knowledge.announceSpace(space, 'changed')
      return spaceRecord(space, user, data)
    },
  )
  signedIn.put(
    '/knowledge/folders/:folderId/members/by-email',
    { body: z.strictObject({ email: z.string(), role: memberRole }) },
    ({ body, param, user }) => {
      const space = managedSpace(param('folderId'), user, data)
      const person = data.personWithEmail(body.email)
      if (!person) throw notFound('Nobody here has this e-mail address')
      setMember(space, person.id, body.role, user)
      return spaceRecord(space, user, data)
    },
  )
  signedIn.put(
    '/knowledge/folders/:folderId/members/:userId',
    { body: z.strictObject({ role: memberRole }) },
    ({ body, param, user }) => {
      const space = managedSpace(param('folderId'), user, data)
      setMember(space, data.person(param('userId')).id, body.role, user)
      return spaceRecord(space, user, data)
    },
  )
  signedIn.delete('/knowledge/folders/:folderId/members/:userId', {}, ({ param, user }) => {
    const space = managedSpace(param('folderId'), user, data)
    // Without this check, removing a stranger would pass through `setMember` and announce a change
    // that never happened.
    const isMember = space.members.some(({ user_id }) => user_id === param('userId'))
    if (!isMember) throw notFound('This person is no member')
    setMember(space, param('userId'), null, user)
  })
}
