import { useEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import type { Connection } from '@renderer/services/session/connection'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import { createPeopleSearch } from './createPeopleSearch'

const ADMINISTRATORS = ['admin', 'super_admin']

/** A search of its own for as long as the component is there. */
export function usePeopleSearch(connection: Connection) {
  const role = useCurrentUser()?.role ?? ''
  const isAdministrator = ADMINISTRATORS.includes(role)
  const search = useMemo(
    () => createPeopleSearch(connection, isAdministrator),
    [connection, isAdministrator],
  )
  useEffect(() => {
    search.start()
    return search.stop
  }, [search])
  return { search, state: useStore(search.store) }
}
