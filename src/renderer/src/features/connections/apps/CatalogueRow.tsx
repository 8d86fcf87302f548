/*
 * Shows one app of the catalogue and takes it from unconnected through sign-in to connected. The
 * row chooses the path, while the hook sends the requests and writes the resulting records back
 * into the shared catalogue. A first connect creates the connection and, if that still requires
 * authentication, goes on to a browser sign-in with its id; a setup left half way resumes at the
 * sign-in. GitHub takes a token dialog instead, which reports back through the same show function.
 */
import { useState } from 'react'
import { AppRow, AppStatus } from '@renderer/kit/settings/AppRow'
import type { ManagedMcpApp } from '@renderer/services/loomwell/integrations/integrationRecords'
import { wordVisitFailure } from '@renderer/services/saving/browserVisits'
import { isDesktopRuntime } from '@renderer/services/loomwell/transport'
import { listShows, showRecord, useListSaving } from '@renderer/services/saving/useListSaving'
import type { Connections } from '../connectionsOf'
import { ConnectActions } from './ConnectActions'
import { GithubTokenDialog } from './GithubTokenDialog'
import type { RowPlace } from './useRows'

/**
 * An app that is not listed here gets a row without a description.
 */
const DESCRIPTIONS = new Map([
  ['notion', 'Find and use information from your Notion pages and databases.'],
  ['jira', 'Read Jira projects, issues, and status updates while you work.'],
  ['linear', 'Access Linear projects and issues to track work and progress.'],
  ['github', 'Search repositories, issues, pull requests, and code from GitHub.'],
])

const ONLY_IN_PROGRAM = 'Managed app OAuth is only available in the desktop app.'

interface CatalogueRowProps {
  connections: Connections
  app: ManagedMcpApp
  place: RowPlace
}

/** A service that the deployment knows by name. GitHub wants a token, the others a sign-in in the browser. */
export function CatalogueRow({ connections, app, place }: CatalogueRowProps) {
  const { app_key, label, connection } = app
  const { connect, signIn, disconnect, show, isSaving } = useCatalogueApp(connections, app)
  const [isAskingForToken, setIsAskingForToken] = useState(false)

  // The order matters: GitHub comes first, so that it asks for a token even where a connection
  // exists. For the others an existing connection is signed in again under its own id, be it
  // unfinished or being reconnected, and a new one is made just where there is none.
  function begin() {
    if (app_key === 'github') setIsAskingForToken(true)
    else if (connection) void signIn(connection.id)
    else void connect()
  }
  const setupLabel = connection ? 'Continue setup' : 'Connect'
  // A last_error does not count here: such a connection is still past its setup and gets the
  // reconnect icon.
  const isReady = connection && !connection.auth_required
  return (
    <AppRow
      {...place}
      label={label}
      logoKey={app_key}
      description={DESCRIPTIONS.get(app_key)}
      status={connection && <CatalogueStatus connection={connection} />}
      actions={
        <ConnectActions
          label={label}
          connectLabel={isReady ? null : setupLabel}
          isSaving={isSaving}
          onConnect={begin}
          onDisconnect={connection ? disconnect : undefined}
        />
      }
    >
      {isAskingForToken && (
        <GithubTokenDialog
          connections={connections}
          onConnected={show}
          onClose={() => setIsAskingForToken(false)}
        />
      )}
    </AppRow>
  )
}

/**
 * Missing authentication goes before a reported error: with both set, the row says "Setup
 * required" and leaves last_error out.
 */
function CatalogueStatus({ connection }: { connection: NonNullable<ManagedMcpApp['connection']> }) {
  const { auth_required, last_error } = connection
  if (auth_required)
    return (
      <AppStatus
        tone="caution"
        detail="Authentication is required before agent runs can use this app."
      >
        Setup required
      </AppStatus>
    )
  return last_error ? (
    <AppStatus tone="warn" detail={last_error}>
      Connection issue
    </AppStatus>
  ) : (
    <AppStatus tone="good" detail="Managed MCP connection is ready for desktop agent runs.">
      Connected
    </AppStatus>
  )
}

function useCatalogueApp(connections: Connections, app: ManagedMcpApp) {
  const { client, catalogue, notices, visits } = connections
  const { app_key, label } = app
  const { save, isSaving } = useListSaving(label, catalogue, notices)
  const show = (next: ManagedMcpApp) => showRecord(catalogue, next, (each) => each.app_key)
  const tellConnected = () => notices.tell({ kind: 'success', message: `${label} connected.` })

  async function signIn(connectionId: string) {
    // Also reached from connect, after the connection has been created. Outside the desktop app
    // the row then stays at "Setup required".
    if (!isDesktopRuntime()) return notices.tell({ kind: 'error', message: ONLY_IN_PROGRAM })
    notices.tell({ kind: 'progress', message: `Opening ${label} authentication…` })
    try {
      const server = await visits.run(connectionId, () => client.connectMcpDesktop(connectionId))
      // A visit can end without a server; then nothing is shown or told from here.
      if (!server) return
      // A missing auth_required counts as false, so a server that leaves it out shows as set up.
      const { id, auth_required = false, last_error } = server
      show({ ...app, connection: { id, auth_required, last_error } })
      tellConnected()
    } catch (failure) {
      notices.tell({ kind: 'error', message: wordVisitFailure(failure) }, label)
    }
  }

  async function connect() {
    // Filled inside write, because save itself tells just whether the write went through.
    let connection: ManagedMcpApp['connection']
    const write = async () => {
      const next = await client.connectManagedMcpApp(app_key)
      connection = next.connection
      show(next)
    }
    if (!(await save(write, { done: '' }))) return
    // Success is told after it is known whether a sign-in must follow. If so, signIn tells the
    // outcome, and "connected" is not announced too early.
    if (connection?.auth_required) await signIn(connection.id)
    else tellConnected()
  }

  const disconnect = () =>
    save(
      async () => {
        await client.disconnectManagedMcpApp(app_key)
        // The app stays in the catalogue without its connection, so the row offers Connect again.
        show({ ...app, connection: null })
      },
      {
        done: `${label} disconnected.`,
        // A failure may hide a disconnect that went through, so the catalogue decides. The app
        // must still be listed there without a connection; its absence from the list proves
        // nothing.
        isUnknown: () => true,
        hasArrived: listShows(catalogue, (apps) =>
          apps.some((each) => each.app_key === app_key && !each.connection),
        ),
      },
    )

  return { connect, signIn, disconnect, show, isSaving }
}
