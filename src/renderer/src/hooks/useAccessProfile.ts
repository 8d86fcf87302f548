/*
 * Reads the access profile of a connection through `useReading` and hands out a function that
 * raises a counter to ask for it again; until there is a reading, callers get the loading state.
 */
import { useCallback, useState } from 'react'
import {
  readAccessProfile,
  type AccessProfileState,
} from '@renderer/services/loomwell/accessProfile'
import type { Connection } from '@renderer/session/connection'
import { useReading } from './useReading'

const LOADING: AccessProfileState = { kind: 'loading' }

/** What the signed-in person may do on the deployment. */
export function useAccessProfile(connection: Connection | null) {
  const [revision, setRevision] = useState(0)
  const refreshAccessProfile = useCallback(() => setRevision((current) => current + 1), [])
  const accessProfile = useReading(connection, readAccessProfile, revision) ?? LOADING
  return { accessProfile, refreshAccessProfile }
}
