import { useMemo } from 'react'
import { type AccessApi, createAccessApi } from '@renderer/services/loomwell/access/accessApi'
import { useConnection } from '@renderer/services/session/connection'

export function useAccessApi(): AccessApi {
  const connection = useConnection()
  if (!connection) throw new Error('Nobody is signed in.')
  const { transport } = connection
  return useMemo(() => createAccessApi(transport), [transport])
}
