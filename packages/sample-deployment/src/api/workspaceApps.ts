/*
 * Registers the administrators' endpoints for shared applications, search and image providers, the
 * Google and Microsoft sign-in clients and the deployment's branding. The handlers work directly
 * on the `data` and `settings` objects of the world, and most that change something answer with a
 * record built after the change. Connecting an application by OAuth takes two requests: the first
 * stores the begun authorization in a map, the second has to present the same code and redirect
 * address. Changes to a sign-in client or to the branding also write `settings`, so stored data
 * and settings have to move together.
 */
import { z } from 'zod'
import { isoTime } from '../clock.ts'
import { noOAuthClient, type OAuthClient } from '../data/administration.ts'
import { workspaceAppRecord, type WorkspaceApp } from '../data/connections.ts'
import { ApiError, conflict, invalid, notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { newId } from '../ids.ts'
import type { World } from '../world.ts'

/**
 * Matches 8-4-4-4-12 hexadecimal digits in either case, so a tenant written as a word, such as
 * `common`, fails. Without the `g` flag `test` keeps no position between calls, which lets several
 * handlers share the pattern.
 */
const DIRECTORY_ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/** Applications and sign-in clients that the whole deployment shares. */
export function workspaceAppRoutes({ administrators }: Routes, world: World) {
  const { clock, data, events, providers, settings } = world
  const { workspaceApps } = data
  const now = () => isoTime(clock.now())
  // Begun authorizations by their code, each with the application it is for and the redirect
  // address it started with. The map belongs to this one call of the function and is not part of
  // `data`.
  const authorizing = new Map<string, { app: WorkspaceApp; redirectUri: string }>()

  // The key in a path may be an `app_key` or an `id`; the first application in list order that
  // fits either one wins. It throws instead of returning undefined, so callers use the result
  // unchecked.
  function appOf(key: string): WorkspaceApp {
    const app = workspaceApps.find(({ app_key, id }) => app_key === key || id === key)
    if (!app) throw notFound('No such application')
    return app
  }

  administrators.get('/admin/apps', {}, () => workspaceApps.map(workspaceAppRecord))
  const upsert = z.strictObject({
    app_key: z.string().min(1),
    label: z.string().optional(),
    url: z.string().nullable().optional(),
    transport: z.enum(['streamable_http', 'sse']).optional(),
    auth_mode: z.enum(['oauth', 'api_key']).optional(),
    enabled: z.boolean().optional(),
  })
  administrators.post('/admin/apps', { body: upsert }, ({ body }) => {
    // Here `app_key` alone decides whether the application exists. For a known one just the fields
    // that were sent are overwritten: `{ app_key, enabled: false }` switches it off and leaves its
    // label, address and `configured` as they were.
    const known = workspaceApps.find(({ app_key }) => app_key === body.app_key)
    if (known) return workspaceAppRecord(Object.assign(known, body))
    const provider = data.toolProviders.find(({ app_key }) => app_key === body.app_key)
    // `body` is spread last, so whatever was sent wins over the defaults and over the provider's
    // label and address. Without an `auth_mode` the result is `api_key` with `auth_required`
    // false; with `oauth` the application starts out requiring authorization.
    const app: WorkspaceApp = {
      id: newId(),
      label: provider?.label ?? body.app_key,
      url: provider?.url ?? null,
      transport: 'streamable_http',
      auth_mode: 'api_key',
      kind: provider?.kind ?? null,
      configured: false,
      enabled: true,
      auth_required: body.auth_mode === 'oauth',
      oauth_authorized_at: null,
      switched_off_by: [],
      ...body,
    }
    workspaceApps.push(app)
    return workspaceAppRecord(app)
  })
  administrators.post(
    '/admin/apps/:appKey/key',
    { body: z.strictObject({ api_key: z.string().min(1), header_name: z.string().optional() }) },
    ({ param }) => workspaceAppRecord(Object.assign(appOf(param('appKey')), { configured: true })),
  )
  administrators.delete('/admin/apps/:appKey', {}, ({ param }) => {
    // `appOf` throws for an unknown key before `splice` runs. Otherwise `indexOf` would give -1
    // and `splice` would remove the last application in the list.
    workspaceApps.splice(workspaceApps.indexOf(appOf(param('appKey'))), 1)
  })
  administrators.get('/admin/apps/:appKey/usage', {}, ({ param }) => {
    // The figures are fixed, not counted: 214 calls by 3 users once the application is configured,
    // zeros and null before that.
    const { configured } = appOf(param('appKey'))
    return {
      call_count: configured ? 214 : 0,
      distinct_user_count: configured ? 3 : 0,
      last_used_at: configured ? now() : null,
    }
  })
  administrators.post(
    '/admin/apps/:appKey/oauth/url',
    { body: z.strictObject({ redirect_uri: z.url() }) },
    async ({ body, param }) => {
      // Looked up first, so that an unknown application is refused before any authorization begins
      // at the provider.
      const app = appOf(param('appKey'))
      const { code, url } = await providers.begin(app.label, body.redirect_uri)
      authorizing.set(code, { app, redirectUri: body.redirect_uri })
      return { url }
    },
  )
  administrators.post(
    '/admin/apps/oauth/exchange',
    { body: z.strictObject({ code: z.string(), state: z.string(), redirect_uri: z.string() }) },
    ({ body }) => {
      const begun = authorizing.get(body.code)
      // For an unknown code `begun` is undefined, and so is its redirect address, which can't
      // equal the string in the body. That comparison is also why `begun.app` can be read below
      // without a check of its own.
      if (!providers.byCode(body.code, body.state) || begun?.redirectUri !== body.redirect_uri) {
        throw new ApiError(400, 'This authorization does not match its request')
      }
      // A code counts once: a second exchange finds no entry and gets the 400. A refused attempt
      // doesn't reach this line, so the entry stays for a correct one.
      authorizing.delete(body.code)
      const done = { configured: true, auth_required: false, oauth_authorized_at: now() }
      return workspaceAppRecord(Object.assign(begun.app, done))
    },
  )

  // Registers one route for each kind: `search` becomes `/admin/search-providers`, `images`
  // becomes `/admin/image-providers`.
  for (const kind of ['search', 'images'] as const) {
    const path = kind === 'search' ? 'search-providers' : 'image-providers'
    administrators.get(`/admin/${path}`, {}, () =>
      data.toolProviders
        .filter((provider) => provider.kind === kind)
        .map(({ app_key, label, url }) => {
          // Providers are listed whether or not an application was added for them. One without an
          // application shows `installed`, `configured` and `enabled` as false.
          const app = workspaceApps.find((each) => each.app_key === app_key)
          return {
            app_key,
            label,
            installed: app !== undefined,
            configured: app?.configured ?? false,
            enabled: app?.enabled ?? false,
            ...(kind === 'search' ? { transport: 'streamable_http', url } : {}),
          }
        }),
    )
  }

  // The secret itself stays out of the answer; clients learn just whether there is one. A null
  // `client_id` is what marks a client as not set up.
  const common = ({ client_id, client_secret, redirect_uri, updated_at }: OAuthClient) => ({
    configured: client_id !== null,
    source: client_id === null ? 'unset' : 'db',
    client_id,
    has_client_secret: client_secret !== null,
    redirect_uri,
    updated_at,
  })
  const googleRecord = () => ({
    ...common(data.oauth.google),
    enabled: data.oauth.google.enabled,
    login_redirect_uri: data.oauth.google.redirect_uri,
  })
  const microsoftRecord = () => ({
    ...common(data.oauth.microsoft),
    tenant: data.oauth.microsoft.tenant,
    tenant_is_directory_id: DIRECTORY_ID.test(data.oauth.microsoft.tenant),
    graph_base_url: data.oauth.microsoft.graph_base_url,
    admin_consent_url: null,
    required_permissions: ['User.Read', 'Mail.ReadWrite', 'Calendars.ReadWrite'],
  })
  /** Replacing a client breaks everybody's connection, so it has to be confirmed. */
  function requireAcknowledgement(replaced: boolean, acknowledged: boolean | undefined) {
    // Has to run before the new client is stored, so that a refusal leaves the held one as it was.
    if (replaced && !acknowledged) throw conflict('Everyone will have to connect again')
  }

  administrators.get('/admin/google-oauth', {}, googleRecord)
  const google = z.strictObject({
    client_id: z.string().min(1),
    client_secret: z.string().optional(),
    redirect_uri: z.string().optional(),
    acknowledge_reconnect: z.boolean().optional(),
    enabled: z.boolean().optional(),
  })
  administrators.put('/admin/google-oauth', { body: google }, ({ body }) => {
    const { acknowledge_reconnect, ...given } = body
    const held = data.oauth.google
    // A first client needs no confirmation, since `held.client_id` is null then. Nor does a new
    // secret for the same `client_id`.
    requireAcknowledgement(
      held.client_id !== null && held.client_id !== body.client_id,
      acknowledge_reconnect,
    )
    // An omitted secret keeps the held one, so other fields can be edited without typing it again.
    // An empty string is not replaced by `??` and is refused on the next line.
    const client_secret = given.client_secret ?? held.client_secret
    if (!client_secret) throw invalid('client_secret', 'Enter the client secret')
    // A new object is built instead of changing `held`, which may be the shared `noOAuthClient`
    // constant. Fields left out of the request keep their held values, and `acknowledge_reconnect`
    // was split off above so that it isn't stored.
    data.oauth.google = { ...held, ...given, client_secret, updated_at: now() }
    settings.googleSignIn = data.oauth.google.enabled
    return googleRecord()
  })
  administrators.delete('/admin/google-oauth', {}, () => {
    data.oauth.google = noOAuthClient
    settings.googleSignIn = false
  })

  administrators.get('/admin/microsoft-oauth', {}, microsoftRecord)
  const microsoft = z.strictObject({
    client_id: z.string().nullable(),
    client_secret: z.string().optional(),
    redirect_uri: z.string().optional(),
    tenant: z.string(),
    graph_base_url: z.string().nullable(),
    acknowledge_reconnect: z.boolean(),
  })
  administrators.put('/admin/microsoft-oauth', { body: microsoft }, ({ body }) => {
    const { acknowledge_reconnect, ...given } = body
    const held = data.oauth.microsoft
    // Here a changed tenant counts as a replacement too, even with the same `client_id`. Setting
    // `client_id` to null over a held one also needs the confirmation.
    const replaced = held.client_id !== body.client_id || held.tenant !== body.tenant
    requireAcknowledgement(held.client_id !== null && replaced, acknowledge_reconnect)
    data.oauth.microsoft = { ...held, ...given, updated_at: now() }
    // The tenant alone decides this: a directory id turns sign-in on, a name such as `common`
    // turns it off.
    settings.microsoftSignIn = DIRECTORY_ID.test(body.tenant)
    return microsoftRecord()
  })
  administrators.delete('/admin/microsoft-oauth', {}, () => {
    data.oauth.microsoft = noOAuthClient
    settings.microsoftSignIn = false
  })

  const brandingRecord = () => ({
    display_name: settings.name,
    logo_url: settings.logo ? '/branding/logo.svg' : null,
    has_custom_logo: settings.logo !== null,
  })
  administrators.get('/admin/deployment', {}, brandingRecord)
  const branding = z.strictObject({
    display_name: z.string().optional(),
    logo: z.instanceof(File).optional(),
    clear_logo: z.literal('true').optional(),
  })
  administrators.put('/admin/deployment', { form: true, body: branding }, async ({ body }) => {
    // An omitted name changes nothing, while a blank one falls back to the default: `"  Acme "` is
    // stored as `Acme`, `"   "` as `Loomwell`.
    if (body.display_name !== undefined) settings.name = body.display_name.trim() || 'Loomwell'
    if (body.logo) settings.logo = await body.logo.text()
    // Comes after the upload, so clearing wins when a request carries both.
    if (body.clear_logo) settings.logo = null
    // Published once the settings are written, so that whoever reads them on this event gets the
    // new values.
    events.publish('deployment', 'deployment.branding_changed', {})
    return brandingRecord()
  })
}
