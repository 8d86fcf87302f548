/*
 * Lists the search providers of the deployment and lets an administrator refresh and manage them.
 * One resource, made from the connection and the client, feeds the rows, the refresh button and
 * the loading, empty and error texts. Each row gets that resource too, so its changes reach the
 * same list. The panel itself keeps two things that rows share: the one notice at the bottom, and
 * the `app_key` of the provider whose key form is open.
 */
import { useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { RefreshButton } from '@renderer/kit/settings/RefreshButton'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { type Notice, SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import { createAppBlueprintClient } from '@renderer/services/loomwell/integrations/appBlueprints'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { createResource } from '@renderer/services/reading/useResource'
import { useClient, useOwnConnection } from '../useClient'
import { SearchProviderRow } from './SearchProviderRow'

const WHY_EXA = 'https://exa.ai/blog/zdr-search-engine'

/** The services through which everybody searches the web. */
export function WebSearchPanel() {
  const connection = useOwnConnection()
  const client = useClient(createAppBlueprintClient)
  // The memo keeps one resource for as long as connection and client stay the same. Made anew on
  // each render, it would come with a new store and lose the list already loaded.
  const providers = useStarted(
    useMemo(
      () =>
        createResource(connection, {
          load: client.listSearchProviders,
          remembered: 'search providers',
        }),
      [connection, client],
    ),
  )
  // Null and an empty array differ here: null means no answer so far, while an empty array is an
  // answer without providers. The refresh button therefore spins only when there is already a list
  // to refresh.
  const { data, error, loading, refreshing } = useStore(providers.store)
  // Handed to each row as `tell`, so a newer message replaces the older one, whichever row it came
  // from.
  const [notice, tell] = useState<Notice | null>(null)
  /** One key at a time: the other form closes. */
  const [keyOf, setKeyOf] = useState<string | null>(null)

  return (
    <SettingsGroup
      isFirst
      title="Web Search"
      caption={
        <>
          Choose how Loomwell searches the web. We recommend <b>Exa</b> — a zero-data-retention
          search engine that never logs, stores, or trains on your queries. Install it with one
          shared API key to give everyone a higher-quality option they can turn on for themselves.{' '}
          <a href={WHY_EXA} target="_blank" rel="noreferrer">
            Why Exa ZDR
          </a>
          .
        </>
      }
      actions={
        <RefreshButton
          isRefreshing={refreshing && data !== null}
          onRefresh={() => {
            // An old message goes before the list is read again, since it may no longer match what
            // arrives.
            tell(null)
            void providers.refresh()
          }}
        />
      }
    >
      <ul className="managed-app-cards" aria-label="Search providers">
        {data?.map((provider) => (
          <SearchProviderRow
            key={provider.app_key}
            providers={providers}
            provider={provider}
            asksForKey={keyOf === provider.app_key}
            onAskForKey={(isAsking) => setKeyOf(isAsking ? provider.app_key : null)}
            tell={tell}
          />
        ))}
      </ul>
      <ListRest
        isLoading={loading}
        isAnswered={data !== null}
        hasItems={data !== null && data.length > 0}
        error={error && formatLoomwellError(error)}
        texts={{
          loading: 'Loading search providers…',
          empty: 'This Deployment offers no search providers.',
        }}
        onRetry={() => void providers.refresh()}
      />
      <SettingsNotice notice={notice} />
    </SettingsGroup>
  )
}
