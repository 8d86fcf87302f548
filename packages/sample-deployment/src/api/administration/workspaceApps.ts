/*
 * Manages the applications that the deployment shares: adding and changing them, giving them a key
 * or an OAuth authorization, and listing the search and image providers. The handlers change the
 * objects in `workspaceApps` in place, so the other routes see each change at once. OAuth takes
 * two requests: the first remembers the application under a code in `authorizing`, and the second
 * has to bring that code back before the application counts as configured.
 */
import { z } from 'zod'
import { isoTime } from '../../clock.ts'
import { workspaceAppRecord, type WorkspaceApp } from '../../data/connections.ts'
import { ApiError, invalid, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'

/** What the deployment knows of applications that it installs by their key. */
const CATALOGUE: Record<string, Partial<WorkspaceApp>> = {
  github: { label: 'GitHub', url: 'https://tools.northlight.example/github/mcp' },
  replicate: {
    label: 'Replicate',
    url: 'https://tools.northlight.example/replicate/mcp',
    auth_mode: 'oauth',
  },
}

/** Applications that the whole deployment shares behind one credential. */
export function workspaceAppRoutes({ holding }: Routes, world: World) {
  const managers = holding('manage_workspace_apps', 'manage_search')
  const { clock, data, providers } = world
  const { workspaceApps } = data
  const now = () => isoTime(clock.now())
  // Authorizations that were begun but not finished, by their code. They live in memory with these
  // routes.
  const authorizing = new Map<string, { app: WorkspaceApp; redirectUri: string }>()

  function appOf(key: string): WorkspaceApp {
    // Callers may use the key or the id; an application without a key can be reached by its id
    // only. The stored object itself is returned, and callers change it.
    const app = workspaceApps.find(({ app_key, id }) => app_key === key || id === key)
    if (!app) throw notFound('No such application')
    return app
  }

  managers.get('/admin/apps', {}, () => workspaceApps.map(workspaceAppRecord))
  const upsert = z.strictObject({
    id: z.string().optional(),
    app_key: z.string().min(1).max(64).optional(),
    label: z.string().optional(),
    url: z.string().nullable().optional(),
    transport: z.enum(['streamable_http', 'sse']).optional(),
    auth_mode: z.enum(['oauth', 'api_key']).optional(),
    kind: z.string().optional(),
    enabled: z.boolean().optional(),
  })
  managers.post('/admin/apps', { body: upsert }, ({ body: { id, ...body } }) => {
    // An id has to exist, or `appOf` throws. Without an id, the same `app_key` finds the
    // application again, so posting a key twice updates one entry. Entries without a key do not
    // match each other, so each such request adds another.
    const known = id
      ? appOf(id)
      : workspaceApps.find(({ app_key }) => app_key !== null && app_key === body.app_key)
    // Only the fields that were sent are overwritten. `id` was taken out of the body, so it stays
    // as it is.
    if (known) return workspaceAppRecord(Object.assign(known, body))
    const { app_key = null } = body
    const provider = data.toolProviders.find((each) => each.app_key === app_key)
    // A name may come from the provider, the request or the catalogue; only when none of them
    // knows the application is it refused.
    if (!provider && !body.label && !CATALOGUE[app_key ?? ''])
      throw invalid('label', 'Expected a name')
    // Later entries win: defaults first, then the catalogue, then the request. `replicate` thus
    // gets `oauth` from the catalogue instead of `api_key`, unless the request names another mode.
    // `app_key` comes last to store a missing key as null.
    const app: WorkspaceApp = {
      id: newId(),
      label: provider?.label ?? '',
      url: provider?.url ?? null,
      transport: 'streamable_http',
      auth_mode: 'api_key',
      kind: provider?.kind ?? null,
      configured: false,
      enabled: true,
      auth_required: false,
      oauth_authorized_at: null,
      switched_off_by: [],
      ...CATALOGUE[app_key ?? ''],
      ...body,
      app_key,
    }
    workspaceApps.push(app)
    return workspaceAppRecord(app)
  })
  managers.post(
    '/admin/apps/:appKey/key',
    { body: z.strictObject({ api_key: z.string().min(1), header_name: z.string().optional() }) },
    ({ param }) => workspaceAppRecord(Object.assign(appOf(param('appKey')), { configured: true })),
  )
  managers.delete('/admin/apps/:appKey', {}, ({ param }) => {
    // `appOf` throws for an unknown key, so `indexOf` finds the entry. An index of -1 would make
    // `splice` remove the last application.
    workspaceApps.splice(workspaceApps.indexOf(appOf(param('appKey'))), 1)
  })
  managers.get('/admin/apps/:appKey/usage', {}, ({ param }) => {
    const { configured } = appOf(param('appKey'))
    return {
      call_count: configured ? 214 : 0,
      distinct_user_count: configured ? 3 : 0,
      last_used_at: configured ? now() : null,
    }
  })
  managers.post(
    '/admin/apps/:appKey/oauth/url',
    { body: z.strictObject({ redirect_uri: z.url() }) },
    async ({ body, param }) => {
      const app = appOf(param('appKey'))
      // Nothing is remembered until the provider has answered, so a failure here leaves no pending
      // entry.
      const { code, url } = await providers.begin(app.label, {
        redirectUri: body.redirect_uri,
      })
      authorizing.set(code, { app, redirectUri: body.redirect_uri })
      return { url }
    },
  )
  managers.post(
    '/admin/apps/oauth/exchange',
    { body: z.strictObject({ code: z.string(), state: z.string(), redirect_uri: z.string() }) },
    ({ body }) => {
      const begun = authorizing.get(body.code)
      // An unknown code leaves `begun` undefined, which differs from any text and is refused as
      // well. The address is compared first, so a mismatch ends the check before `redeem` is
      // called.
      if (begun?.redirectUri !== body.redirect_uri || !providers.redeem(body.code, body.state)) {
        throw new ApiError(400, 'This authorization does not match its request')
      }
      // Forgetting the code lets it finish one authorization only.
      authorizing.delete(body.code)
      const done = { configured: true, auth_required: false, oauth_authorized_at: now() }
      return workspaceAppRecord(Object.assign(begun.app, done))
    },
  )

  // Registers the same list under two paths. It starts from the providers rather than the
  // installed applications, so those not installed appear too, with false in all three flags.
  // Search providers also show their transport and address.
  for (const kind of ['search', 'images'] as const) {
    const path = kind === 'search' ? 'search-providers' : 'image-providers'
    managers.get(`/admin/${path}`, {}, () =>
      data.toolProviders
        .filter((provider) => provider.kind === kind)
        .map(({ app_key, label, url }) => {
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
}
