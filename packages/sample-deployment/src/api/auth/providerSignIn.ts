/*
 * Signs people in through an outside provider by polling. The start of a Microsoft sign-in hands
 * out an address for the browser together with an id and a secret; the program then polls with
 * both until the person has decided. The Google and Microsoft polls end in the same function,
 * which admits a newcomer or recognises a known person and opens the session.
 */
import { z } from 'zod'
import { admit, openSession, requireAdmission } from '../../accounts.ts'
import { ApiError, forbidden } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { chosenAccount } from '../../outside/providers.ts'
import type { World } from '../../world.ts'

/** Signing in at Google or Microsoft: the program waits here while the person is in the browser. */
export function providerSignInRoutes({ open }: Routes, world: World) {
  const { data, providers, settings } = world

  /** Signs in whom the provider names, once. */
  function finish(provider: string, id: string, secret: string) {
    const authorization = providers.find(id, provider)
    // An unknown id gives undefined here, which equals no secret, so a wrong id and a wrong secret
    // get the same answer.
    if (authorization?.secret !== secret) throw new ApiError(400, 'This sign-in is not known')
    // Has to come before forgetting: a poll that finds no decision yet fails here, and the
    // authorization must survive for the next one.
    const email = chosenAccount(authorization)
    // Gone before admission is checked, so a newcomer who is refused has to begin a new sign-in.
    providers.forget(authorization)
    const { inviteKey } = authorization
    const known = data.personWithEmail(email)
    // Known people skip this check; closing registration does not lock them out.
    if (!known) requireAdmission(world, email, inviteKey)
    const newcomer = { email, password: null, full_name: null, inviteKey }
    return openSession(world, known ?? admit(world, newcomer))
  }

  open.post(
    '/integrations/google/poll',
    { body: z.strictObject({ claim_id: z.string(), poll_secret: z.string() }) },
    ({ body }) => finish('Google', body.claim_id, body.poll_secret),
  )
  open.post(
    '/auth/microsoft/url',
    { body: z.strictObject({ invite_key: z.string().optional() }) },
    async ({ body }) => {
      if (!settings.microsoftSignIn) throw forbidden('Signing in with Microsoft is switched off')
      // The invite key is kept with the authorization, because the later poll brings only the id
      // and the secret.
      const begun = await providers.begin('Microsoft', { inviteKey: body.invite_key })
      return { url: begun.url, transaction_id: begun.id, poll_secret: begun.secret }
    },
  )
  open.post(
    '/auth/microsoft/poll',
    { body: z.strictObject({ transaction_id: z.string(), poll_secret: z.string() }) },
    ({ body }) => finish('Microsoft', body.transaction_id, body.poll_secret),
  )
}
