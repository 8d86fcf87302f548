import { isRecord } from '@shared/json/records'
import { every } from '@shared/time/clock'
import { useEffect, useState } from 'react'
import { useEventCount } from '@renderer/services/useEventCount'
import { orFalse, useReading } from '@renderer/services/useReading'
import type { Connection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'

const PROBE_INTERVAL_MS = 30_000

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
  const focuses = useEventCount('focus')
  const [intervals, setIntervals] = useState(0)
  useEffect(
    () =>
      every(clock, PROBE_INTERVAL_MS, () => {
        if (!document.hidden) setIntervals((count) => count + 1)
      }),
    [clock],
  )
  return useReading(connection, readCalendarConnection, `${focuses} ${intervals}`) === true
}
