import { type BrowserVisits, createBrowserVisits } from '@renderer/services/saving/browserVisits'
import {
  createIntegrationClient,
  type IntegrationClient,
} from '@renderer/services/loomwell/integrations/integrationClient'
import type {
  ManagedMcpApp,
  McpConnection,
  WorkspaceApp,
} from '@renderer/services/loomwell/integrations/integrationRecords'
import { createNotices, type Notices } from '@renderer/services/saving/notices'
import type { Connection } from '@renderer/services/session/connection'
import { onePerConnection } from '@renderer/services/session/onePerConnection'
import { createResource, type Resource } from '@renderer/services/reading/useResource'
import { type Accounts, createAccounts } from './accounts/createAccounts'
import { createServerStore, type ServerStore } from './toolServers/createServerStore'

/** What somebody has connected to the deployment, for themselves. */
export interface Connections {
  readonly client: IntegrationClient
  readonly notices: Notices
  readonly visits: BrowserVisits
  readonly accounts: Accounts
  /** Well-known services that the deployment connects by their name. */
  readonly catalogue: Resource<ManagedMcpApp[]>
  /** Applications that everybody shares, with the person's own switch. */
  readonly workspaceApps: Resource<WorkspaceApp[]>
  readonly toolServers: Resource<McpConnection[]>
  readonly serverStore: ServerStore
}

/**
 * One for each session: whoever leaves the settings while their browser is open hears how it went, and a link that
 * comes back finds the connect that it belongs to.
 */
export const connectionsOf = onePerConnection(createConnections)

function createConnections(connection: Connection): Connections {
  const client = createIntegrationClient(connection.transport)
  const notices = createNotices(connection.session)
  const visits = createBrowserVisits()
  const listOf = <Row>(load: () => Promise<Row[]>) => createResource(connection, { load })
  const toolServers = listOf(client.listMcpConnections)
  return {
    client,
    notices,
    visits,
    accounts: createAccounts({ connection, client, notices, visits }),
    catalogue: listOf(client.listManagedMcpApps),
    workspaceApps: listOf(client.listWorkspaceApps),
    toolServers,
    serverStore: createServerStore({ clock: connection.clock, client, toolServers }),
  }
}
