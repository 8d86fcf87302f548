/*
 * Tells clients what the deployment allows, signs people in by password and keeps them signed in.
 * Login checks the credentials here and leaves the tokens to openSession, while refresh and logout
 * pass the token on to the shared session store. The profile route changes the signed-in person's
 * own record.
 */
import { z } from 'zod'
import { openSession } from '../../accounts.ts'
import { currentUser } from '../../data/people.ts'
import { ApiError } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { timezone } from '../../http/schemas.ts'
import type { World } from '../../world.ts'

/** Signing in with a password, staying signed in, and a person's own profile. */
export function sessionRoutes({ open, signedIn }: Routes, world: World) {
  const { data, sessions, settings } = world

  // Built anew for each request, so a changed setting shows in the next answer. Registration
  // counts as enabled with 'invite' too; only 'closed' turns it off.
  open.get('/auth/config', {}, () => ({
    allowed_registration_domains: settings.allowedRegistrationDomains,
    knowledge_events_enabled: true,
    public_spaces_enabled: true,
    registration_enabled: settings.registration !== 'closed',
    google_sign_in_enabled: settings.googleSignIn,
    direct_upload_enabled: settings.directUpload,
    email_drafts_v2_enabled: settings.keepsEmailDrafts,
    max_upload_bytes: settings.maxUploadBytes,
  }))

  const credentials = z.strictObject({ email: z.string(), password: z.string() })
  open.post('/auth/login', { body: credentials }, ({ body }) => {
    const person = data.personWithEmail(body.email)
    // An unknown address and a wrong password give the same answer. A person without a password
    // has null here, which no text equals, so an empty one does not sign them in.
    if (!person || person.password !== body.password) {
      throw new ApiError(401, 'Invalid email or password')
    }
    return openSession(world, person)
  })

  const refreshToken = z.strictObject({ refresh_token: z.string() })
  open.post('/auth/refresh', { body: refreshToken }, ({ body }) => {
    const { userId, tokens } = sessions.refresh(body.refresh_token)
    // The person is looked up again, so the answer carries the profile as it is now and not as it
    // was at login.
    return { tokens, user: currentUser(data.person(userId)) }
  })
  open.post('/auth/logout', { body: refreshToken }, ({ body }) =>
    sessions.signOut(body.refresh_token),
  )

  const profile = z.strictObject({
    full_name: z.string().nullable(),
    timezone: timezone.nullable(),
  })
  const suggestions = z.strictObject({ chat_suggestions_enabled: z.boolean() })
  // A body must fit one of the two shapes whole: a strict object refuses fields of the other, so
  // name and suggestions cannot change in one call. A profile needs both its fields, though either
  // may be null.
  signedIn.patch('/auth/me', { body: z.union([profile, suggestions]) }, ({ body, user }) =>
    currentUser(Object.assign(user, body)),
  )
}
