/*
 * Takes changes of roles and grants through drafts. The routes ask only for a session; the user is
 * handed to access.prepare, access.draft and access.confirm, so authority is judged there for the
 * particular command or draft. A draft is prepared against a revision, can be read or discarded,
 * and is confirmed with its version.
 */
import { z } from 'zod'
import { CAPABILITIES } from '../../data/access/roles.ts'
import type { Routes } from '../../http/routes.ts'
import { requireSight } from './sight.ts'
import type { World } from '../../world.ts'

const level = z.enum(['reader', 'writer', 'manager'])
/**
 * Names outside CAPABILITIES fail validation, so an unknown capability does not reach
 * access.prepare.
 */
const capabilities = z.array(z.enum(CAPABILITIES))
const spaceLevels = z.record(z.string(), level)
/**
 * Strict objects refuse keys of another kind. Only role_update may leave fields out, and only the
 * direct grant accepts null as its level.
 */
const command = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('role_create'),
    name: z.string().min(1),
    capabilities,
    spaces: spaceLevels,
    managed_scope: z.array(z.string()),
  }),
  z.strictObject({
    kind: z.literal('role_update'),
    role_id: z.string(),
    name: z.string().min(1).optional(),
    capabilities: capabilities.optional(),
    spaces: spaceLevels.optional(),
  }),
  z.strictObject({ kind: z.literal('role_delete'), role_id: z.string() }),
  z.strictObject({
    kind: z.literal('role_membership_set'),
    role_id: z.string(),
    subject_id: z.string(),
    present: z.boolean(),
  }),
  z.strictObject({
    kind: z.literal('direct_space_grant_set'),
    subject_id: z.string(),
    space_id: z.string(),
    level: level.nullable(),
  }),
])

/** Changes of access are prepared, reviewed, and then confirmed once. */
export function accessChangeRoutes({ signedIn }: Routes, world: World) {
  const { access } = world.data

  const prepared = z.strictObject({ expected_revision: z.int().nonnegative(), command })
  signedIn.post('/access/drafts', { body: prepared }, ({ body, user }) =>
    access.prepare(body.command, body.expected_revision, user),
  )
  signedIn.get('/access/drafts/:draftId', {}, ({ param, user }) =>
    access.draft(param('draftId'), user),
  )
  signedIn.delete('/access/drafts/:draftId', {}, ({ param, user }) => {
    const draft = access.draft(param('draftId'), user)
    // A draft in another status is returned untouched, so a late discard does not overwrite it.
    if (draft.status === 'prepared') draft.status = 'discarded'
    return draft
  })
  const confirmation = z.strictObject({ version: z.int(), idempotency_key: z.string().min(1) })
  signedIn.post('/access/drafts/:draftId/confirm', { body: confirmation }, (call) => {
    // The draft is fetched for this user before once is called, so somebody who may not see it is
    // refused before the key matters.
    const draft = access.draft(call.param('draftId'), call.user)
    const { idempotency_key, version } = call.body
    return world.idempotent.once(`${draft.id} confirm`, idempotency_key, call.body, () =>
      access.confirm(draft, version, call.user),
    )
  })
  // Whoever gave up their own authority may no longer read the proof of it.
  signedIn.get('/access/receipts/:receiptId', {}, ({ param, user }) => {
    requireSight(access, user)
    return access.receipt(param('receiptId'))
  })
}
