import { isRecord } from '@shared/json/records'
import { every } from '@shared/time/clock'
import { useEffect, useState } from 'react'
import { orFalse, useReading } from '@renderer/services/useReading'
import type { Connection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'

const PROBE_INTERVAL_MS = 30_000
const PROBED_ON = ['focus', 'online']

const isUsable = (connection: unknown): boolean =>
  isRecord(connection) &&
  (connection.provider === 'google' || connection.provider === 'microsoft') &&
  connection.reconnect_required !== true

const readCalendarConnection = orFalse(async (transport, signal) => {
  const answer = await transport.fetchLoomwellJson('/calendar/cached-sources?limit=1', { signal })
  const connections = isRecord(answer) ? answer.connections : null
  return Array.isArray(connections) && connections.some(isUsable)
})

/** Whether the person has a calendar that the deployment can read. It may be connected anywhere, at any time. */
export function useCalendarConnection(connection: Connection | null): boolean {
  const { clock } = usePlatform()
  const [probes, setProbes] = useState(0)
  useEffect(() => {
    // Without a network nobody can say, and the calendar stays where it was.
    const probe = () => navigator.onLine && setProbes((count) => count + 1)
    const stop = every(clock, PROBE_INTERVAL_MS, () => {
      if (!document.hidden) probe()
    })
    for (const name of PROBED_ON) window.addEventListener(name, probe)
    return () => {
      stop()
      for (const name of PROBED_ON) window.removeEventListener(name, probe)
    }
  }, [clock])
  return useReading(connection, readCalendarConnection, probes) === true
}
