import type { ConnectorConnectionRequest } from '@renderer/features/transcript'
import { createAppBlueprintClient } from '@renderer/services/loomwell/integrations/appBlueprints'
import {
  startGoogleIntegrationConnect,
  startMicrosoftIntegrationConnect,
} from '@renderer/services/loomwell/integrations/connectAccount'
import { createIntegrationClient } from '@renderer/services/loomwell/integrations/integrationClient'
import { isDesktopRuntime } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'

/** "redirected": the page is leaving for the application. */
export type ConnectOutcome = { kind: 'connected'; account: string | null } | { kind: 'redirected' }

const MANAGED_MCP_APP_KEYS: ReadonlySet<string> = new Set(['notion', 'jira', 'linear', 'github'])
const CONNECTED: ConnectOutcome = { kind: 'connected', account: null }

interface ConnectWay {
  isOffered(connectorKey: string): boolean
  connect(connection: Connection, connectorKey: string): Promise<ConnectOutcome>
}

const always = () => true

/** The kinds of connection that people can make without leaving the chat. */
const WAYS: Readonly<Record<string, ConnectWay>> = {
  google_oauth: {
    isOffered: always,
    async connect(connection) {
      const { email } = await startGoogleIntegrationConnect(connection)
      return { kind: 'connected', account: email ?? null }
    },
  },
  microsoft_oauth: {
    isOffered: isDesktopRuntime,
    async connect(connection) {
      const { email } = await startMicrosoftIntegrationConnect(connection)
      return { kind: 'connected', account: email ?? null }
    },
  },
  managed_mcp_oauth: {
    isOffered: (key) => MANAGED_MCP_APP_KEYS.has(key),
    async connect({ transport }, key) {
      await createIntegrationClient(transport).connectManagedMcpApp(key)
      return CONNECTED
    },
  },
  workspace_app_oauth: {
    isOffered: always,
    async connect({ transport }, key) {
      const app = await createAppBlueprintClient(transport).startWorkspaceAppOAuthConnect(key)
      return app ? CONNECTED : { kind: 'redirected' }
    },
  },
  workspace_app_toggle: {
    isOffered: always,
    async connect({ transport }, key) {
      await createIntegrationClient(transport).toggleWorkspaceApp(key, true)
      return CONNECTED
    },
  },
}

function wayOf({ connectKind, connectorKey }: ConnectorConnectionRequest): ConnectWay | null {
  const way = Object.hasOwn(WAYS, connectKind) ? WAYS[connectKind] : undefined
  return way?.isOffered(connectorKey) ? way : null
}

export const connectorConnectsInline = (request: ConnectorConnectionRequest): boolean =>
  wayOf(request) !== null

export async function connectConnector(
  connection: Connection,
  request: ConnectorConnectionRequest,
): Promise<ConnectOutcome> {
  const way = wayOf(request)
  if (!way) throw new Error(`${request.label} can only be connected from Settings.`)
  return way.connect(connection, request.connectorKey)
}

export const connectorContinuePrompt = (requests: readonly ConnectorConnectionRequest[]): string =>
  `Connected ${requests.map(({ label }) => label).join(' and ')} — continue.`
