import { useCallback, useEffect, useMemo, useState } from 'react'
import { useIsOffered } from '@renderer/services/reading/useIsOffered'
import { localValues } from '@renderer/kit/lib/storedValues'
import { maySearchEverywhere } from '@renderer/services/loomwell/knowledge/search'
import type { Connection } from '@renderer/services/session/connection'
import type { InstanceRoster } from '@renderer/services/session/instanceRoster'
import { personScopeKey } from '@renderer/services/session/scopeKeys'
import { providedValue } from '@renderer/kit/lib/providedValue'

const PREFERENCE_KEY = 'loomwell.files.companyWideSearch.v1'
const CHECK_INTERVAL_MS = 60_000

const keyOf = (scopeKey: string) => `${PREFERENCE_KEY}.${encodeURIComponent(scopeKey)}`

const isSearchOffered = ({ transport }: Connection, signal: AbortSignal) =>
  maySearchEverywhere(transport, signal)

/** Whether searches reach beyond the spaces that the person belongs to. */
export interface FilesSearch {
  filesCompanyWideSearch: boolean
  filesCompanyWideSearchAvailable: boolean
  /** The deployment has not said yet whether this person may search everywhere. */
  isAvailabilityPending: boolean
  /** Whose preference it is, on which deployment. */
  filesPreferenceScopeKey: string
  setFilesCompanyWideSearch(enabled: boolean): void
  clearPreference(): void
}

export const [FilesSearchProvider, useFilesSearch] = providedValue<FilesSearch>('the search')

/** Made once for each window. Searches the whole company only where the deployment lets this person. */
export function useFilesSearchController(
  connection: Connection | null,
  scopeKey: string,
): FilesSearch {
  const isAvailable = useIsOffered(connection, isSearchOffered, { pollMs: CHECK_INTERVAL_MS })

  const [preference, setPreference] = useState(() => storedPreference(scopeKey))
  if (preference.scopeKey !== scopeKey) setPreference(storedPreference(scopeKey))
  // A person who may no longer search everywhere chooses anew once they may again.
  else if (isAvailable === false && preference.enabled) setPreference({ scopeKey, enabled: false })
  useEffect(() => {
    if (isAvailable === false) localValues.remove(keyOf(scopeKey))
  }, [isAvailable, scopeKey])

  const prefer = useCallback(
    (enabled: boolean) => {
      if (enabled) localValues.writeText(keyOf(scopeKey), 'true')
      else localValues.remove(keyOf(scopeKey))
      setPreference({ scopeKey, enabled })
    },
    [scopeKey],
  )

  return useMemo(
    () => ({
      filesCompanyWideSearch: isAvailable === true && preference.enabled,
      filesCompanyWideSearchAvailable: isAvailable === true,
      isAvailabilityPending: connection !== null && isAvailable === null,
      filesPreferenceScopeKey: scopeKey,
      setFilesCompanyWideSearch(enabled) {
        if (isAvailable) prefer(enabled)
      },
      clearPreference: () => prefer(false),
    }),
    [connection, isAvailable, preference.enabled, scopeKey, prefer],
  )
}

const storedPreference = (scopeKey: string) => ({
  scopeKey,
  enabled: localValues.readText(keyOf(scopeKey)) === 'true',
})

/**
 * Removes what people preferred on a deployment that leaves the roster, which it may do after they have
 * signed out. Returns a function that ends this.
 */
export const forgetSearchWithDeployments = (roster: InstanceRoster): (() => void) =>
  roster.store.subscribe(({ instances }, before) => {
    const kept = new Set(instances.map(({ id }) => id))
    for (const { id } of before.instances) {
      const prefix = keyOf(personScopeKey(id))
      if (!kept.has(id)) localValues.removeAll((key) => key.startsWith(prefix))
    }
  })
