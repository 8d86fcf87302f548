/*
 * Manages the setup for sending e-mail. Changes go through change, which merges them into the
 * stored setup and brings settings.email into line, so the two cannot drift apart through these
 * routes. Responses pass through emailRecord, which withholds the key.
 */
import { z } from 'zod'
import { isoTime } from '../../clock.ts'
import type { EmailSetup } from '../../data/administration.ts'
import { ApiError } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'
import { NO_MAILBOX } from './invites.ts'

/** The provider that sends the deployment's e-mails. */
export function emailSetupRoutes({ holding }: Routes, { clock, data, mail, settings }: World) {
  const managers = holding('manage_email')
  const now = () => isoTime(clock.now())

  // Takes the key out of the record and tells only whether there is one.
  const emailRecord = ({ api_key, ...setup }: EmailSetup) => ({
    ...setup,
    has_api_key: api_key !== null,
    configured: api_key !== null,
  })
  const change = (patch: Partial<EmailSetup>) => {
    Object.assign(data.emailSetup, patch)
    // Sending counts as available when the setup is enabled and has a key; the validation status
    // plays no part.
    settings.email = data.emailSetup.enabled && data.emailSetup.api_key !== null
    return emailRecord(data.emailSetup)
  }
  managers.get('/admin/email-setup', {}, () => emailRecord(data.emailSetup))
  const setup = z.strictObject({
    provider: z.string(),
    sender_name: z.string(),
    from_address: z.email(),
    api_key: z.string().optional(),
  })
  // A key left out keeps the stored one. Any saved setup loses its earlier validation.
  managers.put('/admin/email-setup', { body: setup }, ({ body }) =>
    change({ ...body, api_key: body.api_key ?? data.emailSetup.api_key, status: 'unverified' }),
  )
  managers.patch(
    '/admin/email-setup',
    { body: z.strictObject({ enabled: z.boolean() }) },
    ({ body }) => change(body),
  )
  managers.post('/admin/email-setup/verify', {}, ({ user }) => {
    if (data.emailSetup.from_address.endsWith(NO_MAILBOX)) {
      const last_validation_error = 'The domain of the sender is not verified'
      // The failure is stored before the throw, so a later read still shows the status and the
      // reason.
      change({ status: 'invalid', last_validation_error })
      throw new ApiError(502, last_validation_error)
    }
    mail.send({ to: user.email, subject: 'It works', text: 'E-mail is set up.', code: null })
    return change({ status: 'valid', last_validated_at: now(), last_validation_error: null })
  })
}
