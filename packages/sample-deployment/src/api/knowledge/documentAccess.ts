/*
 * Shows the access rules kept on a knowledge node and lets people with full control change them.
 * Reading needs only that the node opens for the user, while each write first passes through
 * managed. The writes alter node.rules in place and then call tell, so that the change is
 * announced after it has been made.
 */
import { z } from 'zod'
import { atLeast } from '../../data/knowledge/access.ts'
import type { Grant, KnowledgeNode } from '../../data/knowledge/nodes.ts'
import type { Person } from '../../data/people.ts'
import { conflict, forbidden, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'

const RULES = '/knowledge/documents/:path{.+}/permissions'
const level = z.enum(['read_only', 'edit', 'full_control'])

/** The rules that a document adds to the access its Space gives. */
export function documentAccessRoutes({ signedIn }: Routes, { data }: World) {
  const { knowledge } = data

  // A grant to a person is labelled with the full name, or the email if there is none. A grant to
  // a role matches no person and shows the role itself.
  const labelOf = ({ subjectUserId, subjectRole }: Grant) => {
    const person = data.people.find(({ id }) => id === subjectUserId)
    return person ? (person.full_name ?? person.email) : subjectRole
  }
  // The order of the spread matters: the labelled copies replace the stored grants in the answer,
  // and the stored grants never gain an actorLabel.
  function rulesOf(node: KnowledgeNode, user: Person) {
    const access = knowledge.access(node, user)
    return {
      kind: node.kind === 'document' ? 'document' : 'other',
      ...node.rules,
      grants: node.rules.grants.map((grant) => ({ ...grant, actorLabel: labelOf(grant) })),
      creatorUserId: node.creator.id,
      creatorLabel: node.creator.label,
      canManage: atLeast(access, 'full_control'),
      effectiveLevel: access?.level ?? 'read_only',
    }
  }
  function managed(path: string, user: Person): KnowledgeNode {
    const { node, access } = knowledge.open(path, user)
    if (!atLeast(access, 'full_control')) throw forbidden('You cannot change who has access')
    return node
  }
  /** Whoever has the document open looks again at what they may do. */
  const tell = (actor: Person, node: KnowledgeNode) =>
    data.access.changed(actor, 'document.access_changed', node.id)
  function grantOf(node: KnowledgeNode, id: string): Grant {
    const grant = node.rules.grants.find((each) => each.id === id)
    if (!grant) throw notFound('No such access rule')
    return grant
  }

  signedIn.get(RULES, {}, ({ param, user }) =>
    rulesOf(knowledge.open(param('path'), user).node, user),
  )

  const lock = z.strictObject({
    defaultLevel: z.union([z.literal('inherit'), level]),
    moveLocked: z.boolean(),
    agentReadOnly: z.boolean(),
  })
  signedIn.put(RULES, { body: lock }, ({ body, param, user }) => {
    const node = managed(param('path'), user)
    // The strict schema lets only these three settings through, so the grants in the same object
    // stay as they are.
    Object.assign(node.rules, body)
    tell(user, node)
    return rulesOf(node, user)
  })

  // One of the two subject fields is filled and the other is null. The search for duplicates
  // relies on this.
  const newGrant = z.discriminatedUnion('subjectType', [
    z.strictObject({
      subjectType: z.literal('user'),
      subjectUserId: z.string(),
      subjectRole: z.null(),
      level,
    }),
    z.strictObject({
      subjectType: z.literal('role'),
      subjectUserId: z.null(),
      subjectRole: z.enum(['reader', 'writer', 'admin']),
      level,
    }),
  ])
  signedIn.post(`${RULES}/grants`, { body: newGrant }, ({ body, param, user }) => {
    const node = managed(param('path'), user)
    if (body.subjectUserId) data.person(body.subjectUserId)
    // Both fields are compared, but not the level: a second grant to "writer" is refused even with
    // another level. An existing grant gets a new level through the patch route.
    const isHeld = node.rules.grants.some(
      ({ subjectRole, subjectUserId }) =>
        subjectRole === body.subjectRole && subjectUserId === body.subjectUserId,
    )
    if (isHeld) throw conflict('There is a rule for them already')
    const grant = { id: newId(), ...body }
    node.rules.grants.push(grant)
    tell(user, node)
    return grant
  })
  signedIn.patch(
    `${RULES}/grants/:grantId`,
    { body: z.strictObject({ level }) },
    ({ body, param, user }) => {
      const node = managed(param('path'), user)
      // Only the level can change. Object.assign writes into the stored grant and returns that
      // same object.
      const grant = Object.assign(grantOf(node, param('grantId')), body)
      tell(user, node)
      return grant
    },
  )
  signedIn.delete(`${RULES}/grants/:grantId`, {}, ({ param, user }) => {
    const node = managed(param('path'), user)
    const { grants } = node.rules
    // grantOf throws on an unknown id before splice runs. Without that, indexOf could give -1, and
    // splice would remove the last grant.
    grants.splice(grants.indexOf(grantOf(node, param('grantId'))), 1)
    tell(user, node)
  })
}
