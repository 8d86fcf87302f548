import {
  createIntegrationClient,
  type IntegrationClient,
} from '@renderer/services/loomwell/integrations/integrationClient'
import type {
  ManagedMcpApp,
  McpConnection,
  WorkspaceApp,
} from '@renderer/services/loomwell/integrations/integrationRecords'
import type { Connection } from '@renderer/services/session/connection'
import { createResource, type Resource } from '@renderer/services/useResource'
import { type Accounts, createAccounts } from './accounts/createAccounts'
import { type BrowserVisits, createBrowserVisits } from './browserVisits'
import { createNotices, type Notices } from './notices'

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
}

const ofSessions = new WeakMap<Connection, Connections>()

/**
 * One for each session: whoever leaves the settings while their browser is open hears how it went, and a link that
 * comes back finds the connect that it belongs to.
 */
export function connectionsOf(connection: Connection): Connections {
  const connections = ofSessions.get(connection) ?? createConnections(connection)
  ofSessions.set(connection, connections)
  return connections
}

function createConnections(connection: Connection): Connections {
  const client = createIntegrationClient(connection.transport)
  const notices = createNotices(connection.session)
  const visits = createBrowserVisits()
  const listOf = <Row>(load: () => Promise<Row[]>) => createResource(connection, { load })
  return {
    client,
    notices,
    visits,
    accounts: createAccounts({ connection, client, notices, visits }),
    catalogue: listOf(client.listManagedMcpApps),
    workspaceApps: listOf(client.listWorkspaceApps),
    toolServers: listOf(client.listMcpConnections),
  }
}

/** Shows a record as the deployment has just answered it, and reads the list again: older answers count no more. */
export function showInList<Row>(
  list: Resource<Row[]>,
  change: (rows: readonly Row[]) => Row[],
): void {
  const { data } = list.store.getState()
  if (data) list.replace(change(data))
  void list.refresh()
}

/** Puts a record in the place of the one with the same name. */
export const withRecord =
  <Row>(record: Row, nameOf: (row: Row) => string) =>
  (rows: readonly Row[]): Row[] =>
    rows.map((row) => (nameOf(row) === nameOf(record) ? record : row))
