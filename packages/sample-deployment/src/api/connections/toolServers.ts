/*
 * Lets people list, add, change, remove and check their own tool servers. Requests call the name
 * label, while the stored server calls it name, so the handlers translate between the two. Adding,
 * changing and removing also leave an entry in connectionLog.
 */
import { z } from 'zod'
import { type ToolServer, toolServerRecord } from '../../data/connections.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

const texts = z.record(z.string(), z.string()).nullable()
const fields = z.strictObject({
  label: z.string().min(1),
  transport: z.enum(['streamable_http', 'sse']),
  url: z.url(),
  bearer_token_env_var: z.string().nullable(),
  headers: texts.optional(),
  header_env: texts.optional(),
  enabled: z.boolean(),
})

/** Tool servers that people add for themselves. */
export function toolServerRoutes({ signedIn }: Routes, { data, settings }: World) {
  const { connectionLog, toolServers } = data
  // Picks the stored headers that outlive a change. With { A: '1' } stored and { B: '2' } sent,
  // 'merge' ends with both, and any other setting with B alone. Sending null ends with no headers
  // either way.
  const kept = ({ headers }: ToolServer, change: object | null) =>
    settings.toolServerHeaders === 'merge' && change ? headers : {}

  signedIn.get('/integrations/mcp', {}, ({ user }) =>
    toolServers
      .of(user)
      .filter(({ app_key }) => app_key === null)
      .map(toolServerRecord),
  )
  signedIn.post('/integrations/mcp', { body: fields }, ({ body, user }) => {
    const { label: name, headers, header_env, ...rest } = body
    const kept = { headers: headers ?? {}, header_env: header_env ?? {} }
    const server = toolServers.add({ name, ...rest, ...kept }, user)
    connectionLog.record('connection_created', server, user)
    return toolServerRecord(server)
  })
  signedIn.patch(
    '/integrations/mcp/:connectionId',
    { body: fields.partial() },
    ({ body, param, user }) => {
      const server = toolServers.find(param('connectionId'), user)
      // Fields missing from the body are missing from rest too, so the assignment below leaves
      // their stored values alone.
      const { label = server.name, headers, header_env, ...rest } = body
      // For headers and header_env, undefined means unchanged and null means emptied. Unlike
      // headers, header_env is replaced as a whole under every setting.
      const changed = {
        ...rest,
        name: label,
        headers: headers === undefined ? server.headers : { ...kept(server, headers), ...headers },
        header_env: header_env === undefined ? server.header_env : (header_env ?? {}),
      }
      // Object.assign changes the server in place and returns it, so the log is given the new
      // values.
      connectionLog.record('connection_updated', Object.assign(server, changed), user)
      return toolServerRecord(server)
    },
  )
  signedIn.delete('/integrations/mcp/:connectionId', {}, ({ param, user }) => {
    const server = toolServers.find(param('connectionId'), user)
    toolServers.remove(server)
    connectionLog.record('connection_removed', server, user)
  })
  signedIn.post('/integrations/mcp/:connectionId/check', {}, ({ param, user }) => {
    const server = toolServers.find(param('connectionId'), user)
    return toolServerRecord(Object.assign(server, { last_error: null }))
  })
}
