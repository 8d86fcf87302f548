/*
 * Joins two facts into one switch: whether the deployment allows a search of the whole company,
 * which is asked again at an interval, and what the person chose, which local storage keeps for
 * each scope. The choice counts only while availability is exactly true. A definite false wipes it
 * from both state and storage, whereas an answer that is not there yet leaves it alone.
 */
import { every } from '@shared/time/clock'
import { useEffect, useState } from 'react'
import { orFalse, useReading } from '@renderer/services/useReading'
import { localValues } from '@renderer/kit/lib/storedValues'
import { getCompanyWideSearchCapabilities } from '@renderer/services/chatStream'
import type { Connection } from '@renderer/services/session/connection'
import type { InstanceRoster } from '@renderer/services/session/instanceRoster'
import type { PagePlatform } from '@renderer/services/session/platform'
import { deploymentSnapshotKey } from '@renderer/services/session/scopeKeys'
import type { FilesCompanyWideSearch } from '../outletContext'

const PREFERENCE_KEY = 'loomwell.files.companyWideSearch.v1'
const CHECK_INTERVAL_MS = 60_000

/**
 * The scope key is encoded, so `a/b` is stored under `loomwell.files.companyWideSearch.v1.a%2Fb`.
 */
const keyOf = (scopeKey: string) => `${PREFERENCE_KEY}.${encodeURIComponent(scopeKey)}`

const readAvailability = orFalse(async (transport, signal) => {
  const { supported, eligible } = await getCompanyWideSearchCapabilities(transport, signal)
  return supported && eligible
})

interface Search extends FilesCompanyWideSearch {
  clearPreference(): void
}

/** Whether this person searches the whole company, on a deployment that lets them. */
export function useFilesCompanyWideSearch(
  connection: Connection | null,
  scopeKey: string,
  { clock, roster }: Pick<PagePlatform, 'clock' | 'roster'>,
): Search {
  // The count is never shown. It changes with each tick so that `useReading` receives a new
  // argument.
  const [checks, setChecks] = useState(0)
  useEffect(() => every(clock, CHECK_INTERVAL_MS, () => setChecks((count) => count + 1)), [clock])
  useEffect(() => forgetWithDeployments(roster), [roster])
  const isAvailable = useReading(connection, readAvailability, checks)

  const [preference, setPreference] = useState(() => storedPreference(scopeKey))
  // Setting state while drawing makes React start over before it paints, so the former scope's
  // choice never shows. The next pass finds equal keys and stops.
  if (preference.scopeKey !== scopeKey) setPreference(storedPreference(scopeKey))
  // A person who may no longer search everywhere chooses anew once they may again.
  else if (isAvailable === false && preference.enabled) setPreference({ scopeKey, enabled: false })
  useEffect(() => {
    if (isAvailable === false) localValues.remove(keyOf(scopeKey))
  }, [isAvailable, scopeKey])

  function prefer(enabled: boolean) {
    if (enabled) localValues.writeText(keyOf(scopeKey), 'true')
    else localValues.remove(keyOf(scopeKey))
    setPreference({ scopeKey, enabled })
  }

  return {
    filesCompanyWideSearch: isAvailable === true && preference.enabled,
    filesCompanyWideSearchAvailable: isAvailable === true,
    filesPreferenceScopeKey: scopeKey,
    // Does nothing while availability is false or unknown, whereas `clearPreference` works at any
    // time.
    setFilesCompanyWideSearch(enabled) {
      if (isAvailable) prefer(enabled)
    },
    clearPreference: () => prefer(false),
  }
}

const storedPreference = (scopeKey: string) => ({
  scopeKey,
  enabled: localValues.readText(keyOf(scopeKey)) === 'true',
})

/** Removes what people preferred on a deployment that leaves the roster. Answers what ends that. */
const forgetWithDeployments = (roster: InstanceRoster): (() => void) =>
  roster.store.subscribe(({ instances }, before) => {
    // With a and b before and only b now, the entries of a are removed.
    const kept = new Set(instances.map(({ id }) => id))
    for (const { id } of before.instances) {
      if (!kept.has(id)) localValues.removeAll(keyOf(deploymentSnapshotKey(id)))
    }
  })
