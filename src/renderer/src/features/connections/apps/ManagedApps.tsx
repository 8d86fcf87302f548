/*
 * Brings three separately loaded lists, the catalogue, the person's accounts and the workspace
 * apps, together as one list of rows. The data at hand is turned into entries, put in order, and
 * passed to the row that fits the entry's kind. Loading, error and retry are handled for the three
 * as one.
 */
import { useStore } from 'zustand'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { formatLoomwellError, isDesktopRuntime } from '@renderer/services/loomwell/transport'
import type { Connections } from '../connectionsOf'
import { AccountRow } from './AccountRow'
import { type AppEntry, appEntries } from './appEntries'
import { CatalogueRow } from './CatalogueRow'
import { TelegramRow } from './TelegramRow'
import { type RowPlace, useOrder, useSoughtRow } from './useRows'
import { WorkspaceAppRow } from './WorkspaceAppRow'

/** Everything that people can connect, whoever connects it. */
export function ManagedApps({ connections }: { connections: Connections }) {
  // The started resources are kept for the retry, which reads all three again, also those that did
  // not fail.
  const resources = [
    useStarted(connections.catalogue),
    useStarted(connections.accounts.statuses),
    useStarted(connections.workspaceApps),
  ]
  const catalogue = useStore(connections.catalogue.store)
  const statuses = useStore(connections.accounts.statuses.store)
  const workspaceApps = useStore(connections.workspaceApps.store)
  // One list still loading is enough to count as loading. Entries already known are drawn
  // meanwhile.
  const isLoading = catalogue.loading || statuses.loading || workspaceApps.loading
  // A list that has not loaded is passed on as it stands, so appEntries must cope with missing
  // parts.
  const known = {
    catalogue: catalogue.data,
    statuses: statuses.data,
    workspaceApps: workspaceApps.data,
  }
  const entries = useOrder(appEntries(known), !isLoading)
  const placeOf = useSoughtRow(!isLoading)
  // One error is shown at a time, in this order: if the catalogue and the workspace apps both
  // fail, the person reads the catalogue's.
  const error = catalogue.error ?? statuses.error ?? workspaceApps.error

  return (
    <>
      {!isDesktopRuntime() && (
        <p className="connections-note">
          Apps setup is available in the desktop app because OAuth completes locally.
        </p>
      )}
      <ul className="managed-app-cards" aria-label="Apps">
        {entries.map((entry) => (
          <EntryRow
            key={entry.key}
            connections={connections}
            entry={entry}
            place={placeOf(entry.key)}
          />
        ))}
      </ul>
      <ListRest
        isLoading={isLoading}
        isAnswered={!isLoading}
        hasItems={entries.length > 0}
        error={error && formatLoomwellError(error)}
        texts={{ loading: 'Loading apps…', empty: 'There is nothing to connect here yet.' }}
        onRetry={() => resources.forEach((resource) => void resource.refresh())}
      />
    </>
  )
}

interface EntryRowProps {
  connections: Connections
  entry: AppEntry
  place: RowPlace
}

/**
 * Checking the kind narrows the entry, so a row can be given just the fields that its kind has.
 * The connections and the place go on unchanged.
 */
function EntryRow({ entry, ...row }: EntryRowProps) {
  switch (entry.kind) {
    case 'catalogue':
      return <CatalogueRow {...row} app={entry.app} />
    case 'telegram':
      return <TelegramRow {...row} status={entry.status} />
    case 'account':
      return <AccountRow {...row} provider={entry.provider} account={entry.account} />
    case 'workspace':
      return <WorkspaceAppRow {...row} app={entry.app} />
  }
}
