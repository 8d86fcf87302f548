import { z } from 'zod'
import { CAPABILITIES } from '../../data/access/roles.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

const level = z.enum(['reader', 'writer', 'manager'])
const capabilities = z.array(z.enum(CAPABILITIES))
const spaceLevels = z.record(z.string(), level)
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
export function accessChangeRoutes({ holding }: Routes, world: World) {
  const { access } = world.data
  const managers = holding('manage_roles')

  const prepared = z.strictObject({ expected_revision: z.int().nonnegative(), command })
  managers.post('/access/drafts', { body: prepared }, ({ body }) =>
    access.prepare(body.command, body.expected_revision),
  )
  managers.get('/access/drafts/:draftId', {}, ({ param }) => access.draft(param('draftId')))
  managers.delete('/access/drafts/:draftId', {}, ({ param }) => {
    const draft = access.draft(param('draftId'))
    if (draft.status === 'prepared') draft.status = 'discarded'
    return draft
  })
  const confirmation = z.strictObject({ version: z.int(), idempotency_key: z.string().min(1) })
  managers.post('/access/drafts/:draftId/confirm', { body: confirmation }, (call) => {
    const draft = access.draft(call.param('draftId'))
    const { idempotency_key, version } = call.body
    return world.idempotent.once(`${draft.id} confirm`, idempotency_key, call.body, () =>
      access.confirm(draft, version, call.user),
    )
  })
  managers.get('/access/receipts/:receiptId', {}, ({ param }) => access.receipt(param('receiptId')))
}
