import { z } from 'zod'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'
import type { AccessGate } from './gate.ts'

const level = z.enum(['reader', 'writer', 'manager'])
const spaceLevels = z.record(z.string(), level)
const command = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('role_create'),
    name: z.string().min(1),
    capabilities: z.array(z.string()),
    spaces: spaceLevels,
    managed_scope: z.array(z.string()),
  }),
  z.strictObject({
    kind: z.literal('role_update'),
    role_id: z.string(),
    name: z.string().min(1).optional(),
    capabilities: z.array(z.string()).optional(),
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
export function accessChangeRoutes({ signedIn }: Routes, world: World, admit: AccessGate) {
  const { access } = world.data

  const prepared = z.strictObject({ expected_revision: z.int().nonnegative(), command })
  signedIn.post('/access/drafts', { body: prepared }, ({ body, user }) => {
    admit(user, 'manage_roles')
    return access.prepare(body.command, body.expected_revision)
  })
  signedIn.get('/access/drafts/:draftId', {}, ({ param, user }) => {
    admit(user, 'manage_roles')
    return access.draft(param('draftId'))
  })
  signedIn.delete('/access/drafts/:draftId', {}, ({ param, user }) => {
    admit(user, 'manage_roles')
    const draft = access.draft(param('draftId'))
    if (draft.status === 'prepared') draft.status = 'discarded'
    return draft
  })
  const confirmation = z.strictObject({ version: z.int(), idempotency_key: z.string().min(1) })
  signedIn.post('/access/drafts/:draftId/confirm', { body: confirmation }, (call) => {
    admit(call.user, 'manage_roles')
    const draft = access.draft(call.param('draftId'))
    const { idempotency_key, version } = call.body
    return world.idempotent.once(`${draft.id} confirm`, idempotency_key, call.body, () =>
      access.confirm(draft, version, call.user),
    )
  })
  signedIn.get('/access/receipts/:receiptId', {}, ({ param, user }) => {
    admit(user, 'manage_roles')
    return access.receipt(param('receiptId'))
  })
}
