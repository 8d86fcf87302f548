/*
 * Creates, lists, sends and revokes invitations. A new one enters the shared list as pending, and
 * deliver then records how its e-mail fared. Revoking and sending again both go through pending,
 * so an invitation in another state is refused. Rows leave through inviteRow, which adds what the
 * administrator may do next with the e-mail.
 */
import { z } from 'zod'
import { DAY, isoTime } from '../../clock.ts'
import type { Invite } from '../../data/administration.ts'
import { conflict, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { newCode, newId } from '../../ids.ts'
import type { World } from '../../world.ts'

/** Nobody learns whether an e-mail to such an address has arrived. */
const NO_RECEIPT = '@no-receipt.example'
/** No e-mail can be delivered there, nor sent from there. */
export const NO_MAILBOX = '@no-mailbox.example'

/** Invitations, by e-mail or with a key that the administrator passes on. */
export function inviteRoutes({ holding }: Routes, world: World) {
  const managers = holding('manage_invitations')
  const { clock, data, idempotent, mail, settings } = world

  // The two flags are worked out at each answer, so switching e-mail on or off shows at once on
  // older invitations.
  const inviteRow = (invite: Invite) => ({
    ...invite,
    email_can_retry: data.emailSetup.enabled && invite.email_delivery_status !== 'sent',
    email_requires_duplicate_acknowledgement: invite.email_delivery_status === 'uncertain',
  })
  function inviteOf(id: string): Invite {
    const invite = data.invites.find((each) => each.id === id)
    if (!invite) throw notFound('No such invitation')
    return invite
  }
  // Leaves its result in email_delivery_status and does not throw for an address that cannot be
  // reached. On a first attempt an address ending in NO_RECEIPT becomes "uncertain" although the
  // e-mail is sent; repeated, it becomes "sent". With e-mail switched off, it is "failed" and
  // nothing goes out.
  function deliver(invite: Invite, isRepeated = false) {
    const isSent = data.emailSetup.enabled && !invite.invited_email.endsWith(NO_MAILBOX)
    const isUncertain = !isRepeated && invite.invited_email.endsWith(NO_RECEIPT)
    invite.email_delivery_status = !isSent ? 'failed' : isUncertain ? 'uncertain' : 'sent'
    if (!isSent) return
    mail.send({
      to: invite.invited_email,
      subject: `Join ${settings.name}`,
      text: `You are invited. Register with the key ${invite.invite_key}.`,
      code: invite.invite_key,
    })
  }
  managers.get('/admin/invites', {}, () => data.invites.map(inviteRow))
  const newInvite = z.strictObject({ email: z.email(), send_email: z.boolean() })
  managers.post('/admin/invites', { body: newInvite }, ({ body, header, user }) =>
    idempotent.once(`${user.id} invite`, header('idempotency-key'), body, () => {
      // Lower case applies to the lookup and to the stored address alike, so "Ann@" and "ann@"
      // count as the same.
      const email = body.email.toLowerCase()
      if (data.personWithEmail(email)) {
        throw conflict('This person has an account already')
      }
      const invite: Invite = {
        id: newId(),
        invited_email: email,
        invite_key: newCode(4, 'ABCDEFGHJKLMNPQRSTUVWXYZ') + newCode(4, '0123456789'),
        status: 'pending',
        expires_at: isoTime(clock.now() + 14 * DAY),
        created_by: user.full_name ?? user.email,
        email_delivery_status: 'manual',
      }
      // Added before delivery, so the invitation exists even when its e-mail fails, and its key
      // can be passed on by hand.
      data.invites.push(invite)
      if (body.send_email) deliver(invite)
      return inviteRow(invite)
    }),
  )
  /** Only an invitation that can still be used. */
  function pending(id: string): Invite {
    const invite = inviteOf(id)
    if (invite.status !== 'pending') throw conflict('This invitation can no longer be used')
    return invite
  }
  // pending runs before the assignment, so revoking twice is refused the second time.
  managers.post('/admin/invites/:inviteId/revoke', {}, ({ param }) =>
    inviteRow(Object.assign(pending(param('inviteId')), { status: 'revoked' as const })),
  )
  managers.post(
    '/admin/invites/:inviteId/email',
    { body: z.strictObject({ acknowledge_duplicate_risk: z.boolean() }) },
    ({ body, param }) => {
      const invite = pending(param('inviteId'))
      // Another e-mail might be a second one for the recipient, so the administrator has to accept
      // that first.
      if (invite.email_delivery_status === 'uncertain' && !body.acknowledge_duplicate_risk) {
        throw conflict('The first e-mail may have arrived')
      }
      // Marked as repeated, so the status ends as "sent" or "failed" and the question is not asked
      // again.
      deliver(invite, true)
      return inviteRow(invite)
    },
  )
}
