/*
 * Reads and changes who may register. The settings hold a single word for the mode, while the
 * administrator sees two switches, so policy translates one way and the update the other. What the
 * word cannot express is kept in variables here, which last as long as these routes.
 */
import { z } from 'zod'
import { isoTime } from '../../clock.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

/**
 * Wants at least two lower-case parts: "example.org" passes, "localhost" and "Example.org" do not.
 */
const DOMAIN = /^[a-z0-9-]+(\.[a-z0-9-]+)+$/

/** Who may make an account for themselves. The sign-in screen asks for the same settings. */
export function registrationPolicyRoutes({ holding }: Routes, { clock, settings }: World) {
  const managers = holding('manage_registration')
  // Remembers the second switch while registration is closed, since "closed" does not say whether
  // an invitation was required.
  let isInviteRequired = settings.registration !== 'open'
  let change: { updated_at: string; updated_by_user_id: string } | null = null

  function policy() {
    // Picks up a mode that was changed elsewhere, but leaves the remembered switch alone while
    // closed.
    if (settings.registration !== 'closed') isInviteRequired = settings.registration === 'invite'
    return {
      registration_enabled: settings.registration !== 'closed',
      require_invite: isInviteRequired,
      allowed_registration_domains: settings.allowedRegistrationDomains,
      updated_at: null,
      updated_by_user_id: null,
      ...change,
    }
  }
  managers.get('/admin/registration', {}, policy)
  const body = z.strictObject({
    registration_enabled: z.boolean(),
    require_invite: z.boolean(),
    allowed_registration_domains: z.array(z.string().regex(DOMAIN, 'Expected a domain')),
  })
  managers.put('/admin/registration', { body }, ({ body, user }) => {
    isInviteRequired = body.require_invite
    // Disabled with require_invite false gives "closed", and policy still reports false for the
    // invitation. Enabled again with the same switch gives "open".
    settings.registration = !body.registration_enabled
      ? 'closed'
      : isInviteRequired
        ? 'invite'
        : 'open'
    settings.allowedRegistrationDomains = body.allowed_registration_domains
    change = { updated_at: isoTime(clock.now()), updated_by_user_id: user.id }
    return policy()
  })
}
