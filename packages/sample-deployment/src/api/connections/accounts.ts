/*
 * Links a signed-in person to Google or Microsoft accounts and reports on or removes those links.
 * A visit begins at the url route, which returns a claim_id; the claim route, or for Google the
 * exchange route, later turns the finished visit into a row of data.connections. Answers about a
 * link are derived from that row by status, so the list is the state the handlers share. connect
 * looks for a row before it adds one, which keeps a person to one row per provider.
 */
import { z } from 'zod'
import { isoTime } from '../../clock.ts'
import type { Person } from '../../data/people.ts'
import { ApiError, forbidden, invalid } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { chosenAccount } from '../../outside/providers.ts'
import type { World } from '../../world.ts'
import { telegramStatus } from './telegram.ts'

type Provider = 'google' | 'microsoft'

const LABELS: Record<Provider, string> = { google: 'Google', microsoft: 'Microsoft' }
const SCOPES: Record<Provider, string[]> = {
  google: ['openid', 'https://www.googleapis.com/auth/calendar.events'],
  microsoft: ['openid', 'offline_access', 'Mail.ReadWrite', 'Calendars.ReadWrite'],
}

const start = z.discriminatedUnion('intent', [
  z.strictObject({
    intent: z.literal('login'),
    completion: z.literal('browser_poll'),
    invite_key: z.string().optional(),
  }),
  z.strictObject({ intent: z.literal('connect_claim'), completion: z.literal('browser_poll') }),
])

/** Each person's accounts at Google and Microsoft. */
export function accountRoutes({ open, signedIn }: Routes, world: World) {
  const { clock, data, providers, settings } = world

  const held = (provider: Provider, user: Person) =>
    data.connections.find((each) => each.user_id === user.id && each.provider === provider)
  // The presence of a row is what counts as connected. The scopes are read from SCOPES and not
  // from the row, so a change to that table shows at once for links that already exist.
  function status(provider: Provider, user: Person) {
    const connection = held(provider, user)
    return {
      configured: true,
      connected: connection !== undefined,
      provider,
      email: connection?.email ?? null,
      scopes: connection ? SCOPES[provider] : [],
      has_refresh_token: connection !== undefined,
      needs_reauth: connection?.reconnect_required === true,
      connected_at: connection?.connected_at ?? null,
      updated_at: connection?.updated_at ?? null,
    }
  }
  function connect(provider: Provider, email: string, user: Person) {
    const now = isoTime(clock.now())
    const known = held(provider, user)
    // Linking again keeps connected_at, moves updated_at and clears the need to reconnect. A new
    // row has no reconnect_required at all, which status reports as false.
    if (known) Object.assign(known, { email, updated_at: now, reconnect_required: false })
    else {
      const times = { connected_at: now, updated_at: now }
      data.connections.push({ user_id: user.id, provider, email, ...times })
    }
    return status(provider, user)
  }

  for (const provider of ['google', 'microsoft'] as const) {
    open.post(`/integrations/${provider}/url`, { body: start }, async ({ body, caller }) => {
      const { intent, completion } = body
      const isSignIn = intent === 'login'
      // The route is open because a login has no caller yet, so connecting an account has to check
      // for one itself.
      if (!isSignIn && !caller) throw new ApiError(401, 'Sign in to connect an account')
      if (isSignIn && provider !== 'google') throw invalid('intent', 'Sign in at /auth/microsoft')
      if (isSignIn && !settings.googleSignIn) {
        throw forbidden('Signing in with Google is switched off')
      }
      const inviteKey = isSignIn ? body.invite_key?.trim() : undefined
      const { id, secret, state, url } = await providers.begin(LABELS[provider], {
        inviteKey,
        userId: isSignIn ? null : caller?.id,
      })
      // Only a login gets the secret back. A connect_claim is finished through the signed-in claim
      // route with its claim_id.
      const poll_secret = isSignIn ? secret : null
      return { url, state, claim_id: id, intent, completion, poll_secret }
    })
    // The program polls while a link may bring the same claim: whoever asks first gets the answer.
    signedIn.post(
      `/integrations/${provider}/claim`,
      { body: z.strictObject({ claim_id: z.string() }) },
      ({ body, user }) => {
        const visit = providers.find(body.claim_id, LABELS[provider])
        // A visit begun by someone else is passed on as undefined, exactly like an unknown
        // claim_id, so both get the same answer.
        const isOwn = !visit?.userId || visit.userId === user.id
        const email = chosenAccount(isOwn ? visit : undefined)
        // Forgetting comes after chosenAccount: if that throws, the visit is still there for the
        // next poll.
        if (visit) providers.forget(visit)
        return connect(provider, email, user)
      },
    )
    signedIn.get(`/integrations/${provider}`, {}, ({ user }) => status(provider, user))
    signedIn.delete(`/integrations/${provider}`, {}, ({ user }) => {
      const gone = held(provider, user)
      // This puts a new array in place, so read data.connections afresh and don't hold on to it.
      // With no link, gone is undefined and no row is dropped.
      data.connections = data.connections.filter((each) => each !== gone)
    })
  }

  signedIn.post(
    '/integrations/google/exchange',
    { body: z.strictObject({ code: z.string(), state: z.string() }) },
    ({ body, user }) =>
      connect('google', chosenAccount(providers.redeem(body.code, body.state)), user),
  )

  signedIn.get('/integrations/status', {}, ({ user }) => ({
    google: status('google', user),
    microsoft: status('microsoft', user),
    telegram: telegramStatus(world, user),
  }))
}
