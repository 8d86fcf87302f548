import {
  anything,
  flag,
  having,
  listOf,
  nullable,
  text,
  wholeNumber,
  type Checked,
} from '@shared/json/checks'
import { isRecord } from '@shared/json/records'

export const isAccountConnection = having(
  { connected: flag },
  {
    /** False where the deployment does not offer this connection. */
    configured: flag,
    provider: text,
    email: nullable(text),
    scopes: nullable(listOf(text)),
    has_refresh_token: flag,
    /** The provider no longer accepts the connection. */
    needs_reauth: flag,
    connected_at: nullable(text),
    updated_at: nullable(text),
  },
)
/** A person's own account at Google or Microsoft. */
export type IntegrationConnectionStatus = Checked<typeof isAccountConnection>

const telegramIdentity = {
  telegram_user_id: nullable(wholeNumber()),
  connected_at: nullable(text),
}
export const isTelegramConnection = having({ connected: flag }, telegramIdentity)

export const isTelegramStatus = having(
  {
    supported: flag,
    /** Whether the deployment has a bot. */
    configured: flag,
    connected: flag,
  },
  { bot_username: nullable(text), ...telegramIdentity },
)
export type TelegramStatus = Checked<typeof isTelegramStatus>

export const isConnectionOverview = having(
  { google: isAccountConnection, microsoft: isAccountConnection },
  {
    /** Older deployments do not know it; `isTelegramStatus` reads it. */
    telegram: anything,
  },
)
export type IntegrationSettingsStatus = Checked<typeof isConnectionOverview>

export const isGoogleAuthUrl = having({ url: text, claim_id: text })

export const isToolServer = having(
  {
    id: text,
    label: text,
    /** "streamable_http", "sse", or "stdio" for a local command, which cannot be changed here. */
    transport: text,
  },
  {
    url: nullable(text),
    command: nullable(text),
    bearer_token_env_var: nullable(text),
    /** Names of the stored headers; their values never come back. */
    header_keys: nullable(listOf(text)),
    header_env: nullable(isRecord),
    enabled: flag,
    /** The person has to sign in there. */
    auth_required: flag,
    last_error: nullable(text),
    has_headers: flag,
    has_env: flag,
  },
)
/** A tool server that a person added for themselves. */
export type McpConnection = Checked<typeof isToolServer>

export interface McpConnectionChange {
  label?: string
  transport?: string
  url?: string
  bearer_token_env_var?: string | null
  headers?: Readonly<Record<string, string>> | null
  header_env?: Readonly<Record<string, string>> | null
  enabled?: boolean
}

export const isManagedApp = having(
  { app_key: text, label: text },
  {
    kind: nullable(text),
    connection: nullable(having({ id: text }, { auth_required: flag, last_error: nullable(text) })),
  },
)
/** A well-known service that people connect by its name. */
export type ManagedMcpApp = Checked<typeof isManagedApp>

export const isWorkspaceApp = having(
  { blueprint_id: text, label: text, enabled: flag },
  { app_key: nullable(text), kind: nullable(text) },
)
/** A shared application as one person sees it, who may switch it off for themselves. */
export type WorkspaceApp = Checked<typeof isWorkspaceApp>

export const isAppBlueprint = having(
  { id: text, label: text },
  {
    app_key: nullable(text),
    url: nullable(text),
    transport: nullable(text),
    /** "oauth" or "api_key". */
    auth_mode: nullable(text),
    kind: nullable(text),
    configured: flag,
    enabled: flag,
    auth_required: flag,
    oauth_authorized_at: nullable(text),
  },
)
/** An application that the whole deployment shares behind one credential, as administrators see it. */
export type AppBlueprint = Checked<typeof isAppBlueprint>

/** Changes the application with this id or key, or adds one under the key. */
export interface AppBlueprintChange {
  id?: string
  app_key?: string
  label?: string
  url?: string | null
  transport?: string
  auth_mode?: string
  kind?: string | null
  enabled?: boolean
}

export const isAppUsage = having(
  { call_count: wholeNumber(), distinct_user_count: wholeNumber() },
  { last_used_at: nullable(text) },
)
export type AppBlueprintUsage = Checked<typeof isAppUsage>

export const isToolProvider = having(
  { app_key: text, label: text, installed: flag, configured: flag, enabled: flag },
  { transport: nullable(text), url: nullable(text) },
)
/** A service for searching the web or finding images. */
export type ToolProvider = Checked<typeof isToolProvider>
