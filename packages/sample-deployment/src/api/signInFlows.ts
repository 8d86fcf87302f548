/*
 * Runs the sign-in with Google or Microsoft and the connecting of accounts there, both of which
 * begin at a provider and finish in a later request. Beginning yields an authorization, whose
 * outcome is looked up afterwards by id or by code. A sign-in is finished by polling with the
 * secret handed out at its start and ends in session tokens; a connection is claimed by a
 * signed-in person and ends in a stored record. Both read the outcome through chosenAccount.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { admit, requireAdmission } from '../admission.ts'
import { isoTime } from '../clock.ts'
import { currentUser, type Person } from '../data/people.ts'
import { ApiError, forbidden, invalid, notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { newSecret } from '../ids.ts'
import type { Authorization } from '../providers.ts'
import type { World } from '../world.ts'

type Provider = 'google' | 'microsoft'

const LABELS: Record<Provider, string> = { google: 'Google', microsoft: 'Microsoft' }
const SCOPES: Record<Provider, string[]> = {
  google: ['openid', 'https://www.googleapis.com/auth/calendar.events'],
  microsoft: ['openid', 'offline_access', 'Mail.ReadWrite', 'Calendars.ReadWrite'],
}
const PENDING = 'The person has not finished yet'

/** Signing in with Google or Microsoft, and connecting an account there. */
export function signInFlowRoutes({ open, signedIn }: Routes, world: World) {
  const { clock, data, providers, sessions, settings } = world
  // Kept by authorization id. The invitation key waits here because the poll that finishes the
  // sign-in does not send it again.
  const secrets = new Map<string, { secret: string; inviteKey: string | undefined }>()

  // No outcome yet and no such authorization both count as not found, so a polling program goes on
  // asking. A denial is a different error, which tells it to stop.
  function chosenAccount(authorization: Authorization | undefined): string {
    if (!authorization?.outcome) throw notFound(PENDING)
    if (authorization.outcome === 'denied') throw forbidden('Access was denied')
    return authorization.outcome.email
  }
  // The switch is checked before the provider is asked, so a refused sign-in leaves no
  // authorization and no secret behind.
  async function beginSignIn(provider: Provider, enabled: boolean, inviteKey: string | undefined) {
    if (!enabled) throw forbidden(`Signing in with ${LABELS[provider]} is switched off`)
    const authorization = await providers.begin(LABELS[provider])
    const secret = newSecret()
    secrets.set(authorization.id, { secret, inviteKey })
    return { authorization, secret }
  }
  function finishSignIn(id: string, secret: string) {
    const begun = secrets.get(id)
    // An unknown id and a wrong secret give the same error, and this comes before the outcome is
    // looked at.
    if (!begun || begun.secret !== secret) throw new ApiError(400, 'This sign-in is not known')
    const email = chosenAccount(providers.find(id))
    const known = data.people.find((person) => person.email === email)
    // Somebody without an account must be admitted first, with the invitation key if there was
    // one. For people already known, admission is not asked again.
    if (!known) requireAdmission(world, email, begun.inviteKey)
    // A new account gets a random password that is shown to nobody here, since its owner signs in
    // through the provider.
    const person =
      known ??
      admit(world, { email, password: randomUUID(), full_name: null, inviteKey: begun.inviteKey })
    // The outcome at the provider says nothing about the account here, so this must stand before
    // the session is created.
    if (!person.is_active) throw forbidden('This account has been deactivated')
    return { tokens: sessions.signIn(person.id), user: currentUser(person) }
  }

  // Without a connection, connected is false, the scopes are empty and the address and times are
  // null. The scopes come from the table above, not from the stored connection.
  const status = (provider: Provider, user: Person) => {
    const connection = data.connections.find(
      (each) => each.user_id === user.id && each.provider === provider,
    )
    return {
      configured: true,
      connected: connection !== undefined,
      provider,
      email: connection?.email ?? null,
      scopes: connection ? SCOPES[provider] : [],
      has_refresh_token: connection !== undefined,
      needs_reauth: false,
      connected_at: connection?.connected_at ?? null,
      updated_at: connection?.updated_at ?? null,
    }
  }
  function connect(provider: Provider, email: string, user: Person) {
    const now = isoTime(clock.now())
    const known = data.connections.find(
      (each) => each.user_id === user.id && each.provider === provider,
    )
    // A person has one connection for each provider. Connecting again replaces the address and
    // updated_at but keeps connected_at, so claiming twice adds no second record.
    if (known) Object.assign(known, { email, updated_at: now })
    else {
      const times = { connected_at: now, updated_at: now }
      data.connections.push({ user_id: user.id, provider, email, ...times })
    }
    return status(provider, user)
  }

  // An invitation key is accepted for a login only; sent with connect_claim, it fails the strict
  // schema.
  const start = z.discriminatedUnion('intent', [
    z.strictObject({
      intent: z.literal('login'),
      completion: z.literal('browser_poll'),
      invite_key: z.string().optional(),
    }),
    z.strictObject({ intent: z.literal('connect_claim'), completion: z.literal('browser_poll') }),
  ])
  // Both providers get the same set of routes, but signing in through the shared URL route works
  // for Google alone; Microsoft has routes of its own below.
  for (const provider of ['google', 'microsoft'] as const) {
    open.post(`/integrations/${provider}/url`, { body: start }, async ({ body, caller }) => {
      const { intent, completion } = body
      const answer = ({ id, state, url }: Authorization, poll_secret: string | null) => ({
        url,
        state,
        claim_id: id,
        intent,
        completion,
        poll_secret,
      })
      if (intent === 'connect_claim') {
        // The route is open because a login has no session yet, so connecting has to check for a
        // caller itself.
        if (!caller) throw new ApiError(401, 'Sign in to connect an account')
        // There is no poll secret here: the claim route asks for a signed-in person instead.
        return answer(await providers.begin(LABELS[provider]), null)
      }
      if (provider !== 'google') throw invalid('intent', 'Sign in at /auth/microsoft/url')
      const inviteKey = body.invite_key?.trim()
      const begun = await beginSignIn('google', settings.googleSignIn, inviteKey)
      return answer(begun.authorization, begun.secret)
    })
    // The program polls while a link may bring the same claim: both get the answer.
    signedIn.post(
      `/integrations/${provider}/claim`,
      { body: z.strictObject({ claim_id: z.string() }) },
      ({ body, user }) => connect(provider, chosenAccount(providers.find(body.claim_id)), user),
    )
    signedIn.get(`/integrations/${provider}`, {}, ({ user }) => status(provider, user))
    signedIn.delete(`/integrations/${provider}`, {}, ({ user }) => {
      // A record stays if its person or its provider differs. The list is replaced by a new one,
      // so read it from data each time instead of holding on to it. Deleting a connection that
      // does not exist changes nothing.
      data.connections = data.connections.filter(
        (each) => each.user_id !== user.id || each.provider !== provider,
      )
    })
  }
  open.post(
    '/integrations/google/poll',
    { body: z.strictObject({ claim_id: z.string(), poll_secret: z.string() }) },
    ({ body }) => finishSignIn(body.claim_id, body.poll_secret),
  )
  // Another way to finish connecting: the authorization is found by code and state, where the
  // claim route uses its id.
  signedIn.post(
    '/integrations/google/exchange',
    { body: z.strictObject({ code: z.string(), state: z.string() }) },
    ({ body, user }) =>
      connect('google', chosenAccount(providers.byCode(body.code, body.state)), user),
  )

  // The same flow as for Google under other names: transaction_id is the authorization id. The
  // setting is read on each request, so switching it takes effect at once.
  open.post(
    '/auth/microsoft/url',
    { body: z.strictObject({ invite_key: z.string().optional() }) },
    async ({ body }) => {
      const { microsoftSignIn } = settings
      const begun = await beginSignIn('microsoft', microsoftSignIn, body.invite_key)
      const { id, url } = begun.authorization
      return { url, transaction_id: id, poll_secret: begun.secret }
    },
  )
  open.post(
    '/auth/microsoft/poll',
    { body: z.strictObject({ transaction_id: z.string(), poll_secret: z.string() }) },
    ({ body }) => finishSignIn(body.transaction_id, body.poll_secret),
  )

  // Telegram is answered with fixed values; the two providers are looked up for the person asking.
  signedIn.get('/integrations/status', {}, ({ user }) => ({
    google: status('google', user),
    microsoft: status('microsoft', user),
    telegram: {
      supported: true,
      configured: false,
      connected: false,
      bot_username: null,
      telegram_user_id: null,
      connected_at: null,
    },
  }))
}
