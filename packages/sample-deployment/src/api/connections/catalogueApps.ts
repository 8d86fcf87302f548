/*
 * Connects people to the apps of a fixed catalogue, holding each connection as a tool server whose
 * app_key names the app. The routes share two steps: record describes an app together with the
 * person's server, if there is one, and connect creates or reuses that server.
 */
import { z } from 'zod'
import { catalogueApps } from '../../data/connections.ts'
import type { Person } from '../../data/people.ts'
import { notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

/** Tool servers of well-known services, connected by name. */
export function catalogueAppRoutes({ signedIn }: Routes, { data }: World) {
  const { toolServers } = data
  const serverOf = (app_key: string, user: Person) =>
    toolServers.of(user).find((server) => server.app_key === app_key)

  function record(app_key: string, user: Person) {
    const label = catalogueApps[app_key]
    if (!label) throw notFound('No such app')
    const server = serverOf(app_key, user)
    const connection = server && {
      id: server.id,
      auth_required: server.auth_required,
      last_error: server.last_error,
    }
    return { app_key, label, kind: null, connection: connection ?? null }
  }
  function connect(app_key: string, user: Person, auth_required: boolean) {
    // Calling record first rejects an unknown key before any server is added.
    const { label } = record(app_key, user)
    // An existing server is reused, so connecting twice leaves one server and keeps its id.
    const server = serverOf(app_key, user) ?? toolServers.add({ name: label, app_key }, user)
    // The flag is set on reuse too: the general route turns it back to true even after a sign-in,
    // while the GitHub token route sets it to false.
    server.auth_required = auth_required
    return record(app_key, user)
  }

  signedIn.get('/integrations/mcp/apps', {}, ({ user }) =>
    Object.keys(catalogueApps).map((app_key) => record(app_key, user)),
  )
  signedIn.post(
    '/integrations/mcp/apps/github/token',
    { body: z.strictObject({ token: z.string().min(1) }) },
    ({ user }) => connect('github', user, false),
  )
  signedIn.post('/integrations/mcp/apps/:appKey', {}, ({ param, user }) =>
    connect(param('appKey'), user, true),
  )
  signedIn.delete('/integrations/mcp/apps/:appKey', {}, ({ param, user }) => {
    const server = serverOf(param('appKey'), user)
    if (!server) throw notFound('This app is not connected')
    toolServers.remove(server)
  })
}
