import { notFound } from '../http/errors.ts'
import { newId } from '../ids.ts'
import type { Person } from './people.ts'

/** A personal account at an outside service. */
export interface AccountConnection {
  user_id: string
  provider: 'google' | 'microsoft'
  email: string
  connected_at: string
  updated_at: string
  /** The provider no longer accepts it, until the person connects once more. */
  reconnect_required?: boolean
}

/** A person's own tool server. Header values are kept and never shown. */
export interface ToolServer {
  id: string
  user_id: string
  /** The catalogue app it belongs to, or null for one that the person added. */
  app_key: string | null
  name: string
  transport: 'streamable_http' | 'sse'
  url: string | null
  bearer_token_env_var: string | null
  headers: Record<string, string>
  header_env: Record<string, string>
  enabled: boolean
  auth_required: boolean
  last_error: string | null
  status: string
}

/** An application that the whole deployment shares behind one credential. */
export interface WorkspaceApp {
  id: string
  app_key: string | null
  label: string
  url: string | null
  transport: 'streamable_http' | 'sse'
  auth_mode: 'oauth' | 'api_key'
  /** "search", "images" or whatever else says what it is for. */
  kind: string | null
  configured: boolean
  enabled: boolean
  auth_required: boolean
  oauth_authorized_at: string | null
  /** People who switched it off for themselves. */
  switched_off_by: string[]
}

export const catalogueApps: Record<string, string> = {
  notion: 'Notion',
  jira: 'Jira',
  linear: 'Linear',
  github: 'GitHub',
}

export const toolServerRecord = (server: ToolServer) => ({
  id: server.id,
  label: server.name,
  transport: server.transport,
  url: server.url,
  command: null,
  bearer_token_env_var: server.bearer_token_env_var,
  header_keys: Object.keys(server.headers),
  header_env: server.header_env,
  enabled: server.enabled,
  auth_required: server.auth_required,
  last_error: server.last_error,
  has_headers: Object.keys(server.headers).length > 0,
  has_env: Object.keys(server.header_env).length > 0,
})

export const workspaceAppRecord = ({ switched_off_by: _personal, ...app }: WorkspaceApp) => app

export interface ToolServerStore {
  of(user: Person): ToolServer[]
  /** A person's own tool server; anybody else's is not there. */
  find(id: string, user: Person): ToolServer
  add(server: Partial<ToolServer> & Pick<ToolServer, 'name'>, user: Person): ToolServer
  remove(server: ToolServer): void
}

export function createToolServerStore(): ToolServerStore {
  const servers = new Set<ToolServer>()
  const store: ToolServerStore = {
    of: (user) => [...servers].filter(({ user_id }) => user_id === user.id),
    find(id, user) {
      const server = store.of(user).find((each) => each.id === id)
      if (!server) throw notFound('No such connection')
      return server
    },
    add(given, user) {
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
      servers.add(server)
      return server
    },
    remove: (server) => void servers.delete(server),
  }
  return store
}
