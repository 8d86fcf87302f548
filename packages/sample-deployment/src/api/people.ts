/*
 * Registers the HTTP routes with which administrators change accounts, invitations and the e-mail
 * provider; the list of people is registered for signed-in callers instead. Handlers change the
 * shared records of the world in place and answer with a row built from the record, so what is
 * stored and what is sent stay apart. Invitations and the provider meet in deliver, which reads at
 * that moment whether e-mail is enabled. Changes to the provider go through one function, which
 * keeps settings.email in step with them.
 */
import { z } from 'zod'
import { DAY, isoTime } from '../clock.ts'
import type { EmailSetup, Invite } from '../data/administration.ts'
import type { Person } from '../data/people.ts'
import { conflict, invalid, notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { newCode, newId } from '../ids.ts'
import type { World } from '../world.ts'

/** Accounts, invitations and the e-mail provider, as administrators see them. */
export function peopleRoutes({ administrators, signedIn }: Routes, world: World) {
  const { clock, data, idempotent, mail, sessions, settings } = world
  const now = () => isoTime(clock.now())

  // The fields are named one by one because the record also holds the password, which a spread
  // would send along.
  const userRow = (person: Person) => ({
    id: person.id,
    email: person.email,
    full_name: person.full_name,
    role: person.role,
    is_active: person.is_active,
    can_manage: person.role !== 'super_admin',
    joined_at: person.created_at,
    last_active_at: null,
    invited_by: null,
  })
  // Whoever manages a document looks people up here to grant them access.
  signedIn.get('/admin/users', {}, () => data.people.map(userRow))
  // The strict schema lets nothing but a known role through, so Object.assign cannot overwrite
  // other fields of the stored person.
  administrators.patch(
    '/admin/users/:userId/role',
    { body: z.strictObject({ role: z.enum(['member', 'admin', 'super_admin']) }) },
    ({ body, param }) => userRow(Object.assign(data.person(param('userId')), body)),
  )
  administrators.post('/admin/users/:userId/deactivate', {}, ({ param, user }) => {
    const person = data.person(param('userId'))
    // This compares the objects themselves, so data.person must hand out the same object that the
    // signed-in user is; a copy would slip past the check.
    if (person === user) throw invalid('userId', 'You cannot deactivate yourself')
    person.is_active = false
    sessions.revokeUser(person.id)
    return userRow(person)
  })
  administrators.delete('/admin/users/:userId', {}, ({ param, user }) => {
    const person = data.person(param('userId'))
    if (person === user) throw invalid('userId', 'You cannot delete your own account')
    sessions.revokeUser(person.id)
    // The person must be in the list: for an index of -1, splice would take out the last entry
    // instead.
    data.people.splice(data.people.indexOf(person), 1)
  })
  administrators.post(
    '/admin/users/:userId/password',
    { body: z.strictObject({ new_password: z.string().min(8) }) },
    ({ body, param }) => {
      data.person(param('userId')).password = body.new_password
    },
  )

  // The whole invitation goes out, its key included, so an administrator can pass the key on by
  // hand. A failed delivery is what makes a retry possible.
  const inviteRow = (invite: Invite) => ({
    ...invite,
    email_can_retry: invite.email_delivery_status === 'failed',
    email_requires_duplicate_acknowledgement: false,
  })
  function inviteOf(id: string): Invite {
    const invite = data.invites.find((each) => each.id === id)
    if (!invite) throw notFound('No such invitation')
    return invite
  }
  // With e-mail switched off nothing is sent and the invitation is marked as failed, which
  // inviteRow turns into an offer to retry. A later call overwrites the status, so a retry after
  // enabling e-mail ends as sent.
  function deliver(invite: Invite) {
    invite.email_delivery_status = data.emailSetup.enabled ? 'sent' : 'failed'
    if (!data.emailSetup.enabled) return
    mail.send({
      to: invite.invited_email,
      subject: `Join ${settings.name}`,
      text: `You are invited. Register with the key ${invite.invite_key}.`,
      code: invite.invite_key,
    })
  }
  administrators.get('/admin/invites', {}, () => data.invites.map(inviteRow))
  const newInvite = z.strictObject({ email: z.email(), send_email: z.boolean() })
  // The caller's id is part of the scope, so two administrators may send the same idempotency key
  // without meeting each other's invitations.
  administrators.post('/admin/invites', { body: newInvite }, ({ body, header, user }) =>
    idempotent.once(`${user.id} invite`, header('idempotency-key'), body, () => {
      // Lower case comes first because the comparison with existing accounts is exact, and the
      // invitation stores this form too.
      const email = body.email.toLowerCase()
      if (data.people.some((person) => person.email === email)) {
        throw conflict('This person has an account already')
      }
      const invite: Invite = {
        id: newId(),
        invited_email: email,
        invite_key: newCode(4, 'ABCDEFGHJKLMNPQRSTUVWXYZ') + newCode(4, '0123456789'),
        status: 'pending',
        expires_at: isoTime(clock.now() + 14 * DAY),
        created_by: user.id,
        email_delivery_status: 'manual',
      }
      data.invites.push(invite)
      if (body.send_email) deliver(invite)
      return inviteRow(invite)
    }),
  )
  // Revoking changes the status alone; the invitation stays in the list.
  administrators.post('/admin/invites/:inviteId/revoke', {}, ({ param }) =>
    inviteRow(Object.assign(inviteOf(param('inviteId')), { status: 'revoked' as const })),
  )
  administrators.post(
    '/admin/invites/:inviteId/email',
    { body: z.strictObject({ acknowledge_duplicate_risk: z.boolean() }) },
    ({ param }) => {
      const invite = inviteOf(param('inviteId'))
      deliver(invite)
      return inviteRow(invite)
    },
  )

  // The API key is taken out here and replaced by whether there is one, so answers about the
  // provider never carry the key itself.
  const emailRecord = ({ api_key, ...setup }: EmailSetup) => ({
    ...setup,
    has_api_key: api_key !== null,
    configured: api_key !== null,
  })
  // E-mail counts as available only when it is both enabled and has a key: enabled with a null key
  // still gives false. Changing data.emailSetup elsewhere would leave settings.email behind.
  const change = (patch: Partial<EmailSetup>) => {
    Object.assign(data.emailSetup, patch)
    settings.email = data.emailSetup.enabled && data.emailSetup.api_key !== null
    return emailRecord(data.emailSetup)
  }
  administrators.get('/admin/email-setup', {}, () => emailRecord(data.emailSetup))
  const setup = z.strictObject({
    provider: z.string(),
    sender_name: z.string(),
    from_address: z.email(),
    api_key: z.string().optional(),
  })
  // A body without api_key keeps the stored key, so the form can be saved without typing it again.
  // New details make an earlier check worthless, hence unverified; the enabled flag is left as it
  // was.
  administrators.put('/admin/email-setup', { body: setup }, ({ body }) =>
    change({ ...body, api_key: body.api_key ?? data.emailSetup.api_key, status: 'unverified' }),
  )
  administrators.patch(
    '/admin/email-setup',
    { body: z.strictObject({ enabled: z.boolean() }) },
    ({ body }) => change(body),
  )
  // The mail goes out before the status changes, so if sending throws, the setup is not marked as
  // valid.
  administrators.post('/admin/email-setup/verify', {}, ({ user }) => {
    mail.send({ to: user.email, subject: 'It works', text: 'E-mail is set up.', code: null })
    return change({ status: 'valid', last_validated_at: now(), last_validation_error: null })
  })
}
