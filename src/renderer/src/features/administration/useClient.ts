import { useMemo } from 'react'
import type { LoomwellTransport } from '@renderer/services/loomwell/transport'
import { type Connection, useConnection } from '@renderer/services/session/connection'

/** The administration is open only to people who are signed in. */
export function useOwnConnection(): Connection {
  const connection = useConnection()
  if (!connection) throw new Error('Nobody is signed in.')
  return connection
}

/** What a panel asks of the deployment: `useClient(createAdminApi)`. */
export function useClient<Client>(create: (transport: LoomwellTransport) => Client): Client {
  const { transport } = useOwnConnection()
  return useMemo(() => create(transport), [create, transport])
}
