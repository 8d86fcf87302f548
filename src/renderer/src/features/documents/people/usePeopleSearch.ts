/*
 * Ties a people search to the life of a component. Another connection or a change of the
 * administrator role makes a new search, and the effect stops the old one, pause and request
 * included, before the new one starts.
 */
import { useEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import type { Connection } from '@renderer/services/session/connection'
import { isAdministrator, useCurrentUser } from '@renderer/services/session/currentUser'
import { createPeopleSearch } from './createPeopleSearch'

/** A search of its own for as long as the component is there. */
export function usePeopleSearch(connection: Connection) {
  const seesAccounts = isAdministrator(useCurrentUser()?.role)
  const search = useMemo(
    () => createPeopleSearch(connection, seesAccounts),
    [connection, seesAccounts],
  )
  useEffect(() => {
    search.start()
    return search.stop
  }, [search])
  return { search, state: useStore(search.store) }
}
