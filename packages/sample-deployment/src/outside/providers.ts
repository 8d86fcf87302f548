import { createAdaptorServer } from '@hono/node-server'
import { Hono } from 'hono'
import { html } from 'hono/html'
import { createServer } from 'node:https'
import type { Person } from '../data/people.ts'
import { forbidden, notFound } from '../http/errors.ts'
import { newId, newSecret } from '../ids.ts'
import { page } from '../http/layout.ts'
import { listen, stop } from '../http/listen.ts'

/** One visit to an outside sign-in page, from the address handed out to what the person chose there. */
export interface Authorization {
  id: string
  provider: string
  state: string
  code: string
  /** Known to the program that began it, and to nobody in the browser. */
  secret: string
  /** What a newcomer registers with. */
  inviteKey: string | undefined
  /** Who connects an account; null for whoever signs in with it. */
  userId: string | null
  url: string
  /** Where the browser goes afterwards; without it the person closes the page. */
  redirectUri: string | null
  /** The account that was chosen, "denied", or null while the person has not decided. */
  outcome: { email: string } | 'denied' | null
}

/** Google, Microsoft and tool servers, as far as a deployment sends people there. */
export interface Providers {
  begin(
    provider: string,
    options?: { redirectUri?: string; inviteKey?: string; userId?: string | null },
  ): Promise<Authorization>
  find(id: string, provider: string): Authorization | undefined
  /** Ends a visit that has led to what it was for. */
  forget(authorization: Authorization): void
  /** What belongs to a code, which works once. */
  redeem(code: string, state: string): Authorization | undefined
  /** What a person does on the page, for tests that open no browser. */
  decide(url: string, outcome: { email: string } | 'denied'): Authorization
  close(): Promise<void>
}

/** The account that a person chose; refused while they have not, and when they said no. */
export function chosenAccount(authorization: Authorization | undefined): string {
  if (!authorization?.outcome) throw notFound('The person has not finished yet')
  if (authorization.outcome === 'denied') throw forbidden('Access was denied')
  return authorization.outcome.email
}

export function createProviders(people: readonly Person[]): Providers {
  const authorizations: Authorization[] = []
  const byState = (state: string | undefined) =>
    authorizations.find((authorization) => authorization.state === state)

  const app = new Hono()
  app.get('/authorize', (context) => {
    const authorization = byState(context.req.query('state'))
    if (!authorization) return context.notFound()
    const { provider } = authorization
    return context.html(
      page(
        provider,
        html`<p>A sample of the page where people allow access.</p>
          <form method="post">
            ${people.map(
              ({ email, full_name }) =>
                html`<button name="email" value="${email}">
                  Allow as <b>${full_name}</b><br />${email}
                </button>`,
            )}
            <button name="email" value="">Deny</button>
          </form>`,
      ),
    )
  })
  app.post('/authorize', async (context) => {
    const authorization = byState(context.req.query('state'))
    if (!authorization) return context.notFound()
    const { email } = await context.req.parseBody()
    authorization.outcome = typeof email === 'string' && email ? { email } : 'denied'
    const { code, outcome, provider, redirectUri, state } = authorization
    if (!redirectUri) return context.html(page(provider, html`<p>You can close this window.</p>`))
    const target = new URL(redirectUri)
    target.searchParams.set('state', state)
    if (outcome === 'denied') target.searchParams.set('error', 'access_denied')
    else target.searchParams.set('code', code)
    return context.redirect(target.href)
  })

  /** Clients open nothing but https, so the page has a certificate that it signed itself. */
  async function start() {
    const { generate } = await import('selfsigned')
    const certificate = await generate([{ name: 'commonName', value: '127.0.0.1' }], {
      keyType: 'ec',
    })
    const server = createAdaptorServer({
      fetch: app.fetch,
      createServer,
      serverOptions: { key: certificate.private, cert: certificate.cert },
    })
    const port = await listen(server, 0)
    return { server, origin: `https://127.0.0.1:${port}` }
  }
  let started: ReturnType<typeof start> | null = null

  const providers: Providers = {
    async begin(provider, { inviteKey, redirectUri, userId = null } = {}) {
      started ??= start()
      const { origin } = await started
      const state = newSecret()
      const authorization = {
        id: newId(),
        provider,
        state,
        code: newSecret(),
        secret: newSecret(),
        inviteKey,
        userId,
        url: `${origin}/authorize?state=${state}`,
        redirectUri: redirectUri ?? null,
        outcome: null,
      }
      authorizations.push(authorization)
      return authorization
    },
    find: (id, provider) =>
      authorizations.find((each) => each.id === id && each.provider === provider),
    forget: (authorization) => void authorizations.splice(authorizations.indexOf(authorization), 1),
    redeem(code, state) {
      const known = authorizations.find((each) => each.code === code && each.state === state)
      if (known) providers.forget(known)
      return known
    },
    decide(url, outcome) {
      const authorization = authorizations.find((each) => each.url === url)
      if (!authorization) throw new Error(`Nobody was sent to ${url}`)
      authorization.outcome = outcome
      return authorization
    },
    async close() {
      if (started) await stop((await started).server)
    },
  }
  return providers
}
