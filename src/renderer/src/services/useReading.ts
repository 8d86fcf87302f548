import { useEffect, useState } from 'react'
import type { LoomwellTransport } from './loomwell/transport'
import type { Connection } from './session/connection'

/** Reads something of a deployment. It words its own failures and does not fail. */
export type Reading<Value> = (transport: LoomwellTransport, signal: AbortSignal) => Promise<Value>

/**
 * What a deployment says of something; null until it has answered this session. It is read again
 * whenever the revision changes, and the last answer stands until the next one is there.
 */
export function useReading<Value>(
  connection: Connection | null,
  read: Reading<Value>,
  revision?: unknown,
): Value | null {
  const [answer, setAnswer] = useState<{ connection: Connection; value: Value } | null>(null)

  useEffect(() => {
    if (!connection) return
    const life = new AbortController()
    const signal = AbortSignal.any([life.signal, connection.session.signal])
    void read(connection.transport, signal).then((value) => {
      if (!signal.aborted) setAnswer({ connection, value })
    })
    return () => life.abort()
  }, [connection, read, revision])

  return answer?.connection === connection ? (answer?.value ?? null) : null
}

/** The same, where a deployment that cannot say counts as saying no. */
export const orFalse =
  (read: Reading<boolean>): Reading<boolean> =>
  (transport, signal) =>
    read(transport, signal).catch(() => false)
