import { createHash } from 'node:crypto'
import { z } from 'zod'
import { catalogueApps, toolServerRecord, type ToolServer } from '../data/connections.ts'
import type { Person } from '../data/people.ts'
import { ApiError, notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { newId } from '../ids.ts'
import type { World } from '../world.ts'

const texts = z.record(z.string(), z.string()).nullable()
const serverFields = {
  label: z.string().min(1),
  transport: z.enum(['streamable_http', 'sse']),
  url: z.string().min(1),
  bearer_token_env_var: z.string().nullable(),
  headers: texts.optional(),
  header_env: texts.optional(),
  enabled: z.boolean(),
}

/** Personal tool servers, the apps of the catalogue, and each person's switch for shared applications. */
export function integrationRoutes({ signedIn }: Routes, { data, providers }: World) {
  /** What an authorization was begun with, checked when its code comes back. */
  const begun = new Map<string, { serverId: string; challenge: string; redirectUri: string }>()

  const serversOf = (user: Person) => data.toolServers.filter(({ user_id }) => user_id === user.id)
  function serverOf(id: string, user: Person): ToolServer {
    const server = serversOf(user).find((each) => each.id === id)
    if (!server) throw notFound('No such connection')
    return server
  }
  function addServer(
    user: Person,
    given: Partial<ToolServer> & Pick<ToolServer, 'name'>,
  ): ToolServer {
    const server: ToolServer = {
      id: newId(),
      user_id: user.id,
      app_key: null,
      transport: 'streamable_http',
      url: null,
      bearer_token_env_var: null,
      headers: {},
      header_env: {},
      enabled: true,
      auth_required: false,
      last_error: null,
      status: 'connected',
      ...given,
    }
    data.toolServers.push(server)
    return server
  }
  function removeServer(server: ToolServer) {
    data.toolServers.splice(data.toolServers.indexOf(server), 1)
  }

  const managedApp = (app_key: string, user: Person) => {
    const label = catalogueApps[app_key]
    if (!label) throw notFound('No such app')
    const server = serversOf(user).find((each) => each.app_key === app_key)
    const connection = server && {
      id: server.id,
      auth_required: server.auth_required,
      last_error: server.last_error,
    }
    return { app_key, label, kind: null, connection: connection ?? null }
  }
  function connectApp(app_key: string, user: Person, auth_required: boolean) {
    const { connection, label } = managedApp(app_key, user)
    if (!connection) addServer(user, { name: label, app_key, auth_required })
    return managedApp(app_key, user)
  }
  signedIn.get('/integrations/mcp/apps', {}, ({ user }) =>
    Object.keys(catalogueApps).map((app_key) => managedApp(app_key, user)),
  )
  signedIn.post(
    '/integrations/mcp/apps/github/token',
    { body: z.strictObject({ token: z.string().min(1) }) },
    ({ user }) => connectApp('github', user, false),
  )
  signedIn.post('/integrations/mcp/apps/:appKey', {}, ({ param, user }) =>
    connectApp(param('appKey'), user, true),
  )
  signedIn.delete('/integrations/mcp/apps/:appKey', {}, ({ param, user }) => {
    const server = serversOf(user).find(({ app_key }) => app_key === param('appKey'))
    if (!server) throw notFound('This app is not connected')
    removeServer(server)
  })

  signedIn.get('/integrations/mcp', {}, ({ user }) =>
    serversOf(user)
      .filter(({ app_key }) => app_key === null)
      .map(toolServerRecord),
  )
  signedIn.post('/integrations/mcp', { body: z.strictObject(serverFields) }, ({ body, user }) => {
    const { label, headers, header_env, ...rest } = body
    const kept = { headers: headers ?? {}, header_env: header_env ?? {} }
    return toolServerRecord(addServer(user, { name: label, ...rest, ...kept }))
  })
  signedIn.patch(
    '/integrations/mcp/:connectionId',
    { body: z.strictObject(serverFields).partial() },
    ({ body, param, user }) => {
      const server = serverOf(param('connectionId'), user)
      const { label = server.name, headers, header_env, ...rest } = body
      return toolServerRecord(
        Object.assign(server, rest, {
          name: label,
          headers: headers === undefined ? server.headers : (headers ?? {}),
          header_env: header_env === undefined ? server.header_env : (header_env ?? {}),
        }),
      )
    },
  )
  signedIn.delete('/integrations/mcp/:connectionId', {}, ({ param, user }) =>
    removeServer(serverOf(param('connectionId'), user)),
  )
  signedIn.post('/integrations/mcp/:connectionId/check', {}, ({ param, user }) =>
    toolServerRecord(Object.assign(serverOf(param('connectionId'), user), { last_error: null })),
  )

  const start = z.strictObject({
    runtime: z.literal('desktop'),
    redirect_uri: z.url(),
    code_challenge: z.string().min(1),
    code_challenge_method: z.literal('S256'),
  })
  signedIn.post(
    '/integrations/mcp/:connectionId/auth-url',
    { body: start },
    async ({ body, param, user }) => {
      const server = serverOf(param('connectionId'), user)
      const authorization = await providers.begin(server.name, body.redirect_uri)
      begun.set(authorization.code, {
        serverId: server.id,
        challenge: body.code_challenge,
        redirectUri: body.redirect_uri,
      })
      return { url: authorization.url }
    },
  )
  const exchange = z.strictObject({
    runtime: z.literal('desktop'),
    code: z.string(),
    state: z.string(),
    redirect_uri: z.string(),
    code_verifier: z.string(),
  })
  signedIn.post(
    '/integrations/mcp/:connectionId/exchange',
    { body: exchange },
    ({ body, param, user }) => {
      const server = serverOf(param('connectionId'), user)
      const start = begun.get(body.code)
      const challenge = createHash('sha256').update(body.code_verifier).digest('base64url')
      const matches =
        providers.byCode(body.code, body.state) &&
        start?.serverId === server.id &&
        start.redirectUri === body.redirect_uri &&
        start.challenge === challenge
      if (!matches) throw new ApiError(400, 'This authorization does not match its request')
      begun.delete(body.code)
      server.auth_required = false
      return toolServerRecord(server)
    },
  )

  const appFor = (user: Person) => (app: (typeof data.workspaceApps)[number]) => ({
    blueprint_id: app.id,
    app_key: app.app_key,
    label: app.label,
    kind: app.kind,
    enabled: !app.switched_off_by.includes(user.id),
  })
  signedIn.get('/integrations/apps', {}, ({ user }) =>
    data.workspaceApps.filter(({ configured, enabled }) => configured && enabled).map(appFor(user)),
  )
  signedIn.post(
    '/integrations/apps/:blueprintId/toggle',
    { body: z.strictObject({ enabled: z.boolean() }) },
    ({ body, param, user }) => {
      const app = data.workspaceApps.find(({ id }) => id === param('blueprintId'))
      if (!app) throw notFound('No such application')
      const others = app.switched_off_by.filter((id) => id !== user.id)
      app.switched_off_by = body.enabled ? others : [...others, user.id]
      return appFor(user)(app)
    },
  )

  signedIn.get('/integrations/slack/status', {}, ({ user }) => {
    const connection = data.slack.get(user.id)
    return { connected: connection !== undefined, label: connection ?? null }
  })
  signedIn.post(
    '/integrations/slack/bot-token',
    { body: z.strictObject({ label: z.string().optional(), bot_token: z.string().min(1) }) },
    ({ body, user }) => {
      const label = body.label ?? 'Slack'
      data.slack.set(user.id, label)
      return { connected: true, label }
    },
  )
}
