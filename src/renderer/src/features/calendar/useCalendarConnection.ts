import { isRecord } from '@shared/json/records'
import { orFalseIfRefused } from '@renderer/services/reading/readUntilAnswered'
import type { LoomwellTransport } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { useEventCount } from '@renderer/services/reading/useEventCount'
import { useResource } from '@renderer/services/reading/useResource'

const PROBE_INTERVAL_MS = 30_000

const isUsable = (connection: unknown): boolean =>
  isRecord(connection) &&
  (connection.provider === 'google' || connection.provider === 'microsoft') &&
  connection.reconnect_required !== true

async function readCalendarConnection(transport: LoomwellTransport, signal: AbortSignal) {
  const answer = await transport.fetchLoomwellJson('/calendar/cached-sources?limit=1', { signal })
  const connections = isRecord(answer) ? answer.connections : null
  return Array.isArray(connections) && connections.some(isUsable)
}

/** Whether the person has a calendar that the deployment can read. It may be connected anywhere, at any time. */
export function useCalendarConnection(connection: Connection | null): boolean {
  const { data } = useResource(
    connection &&
      ((signal) => orFalseIfRefused(readCalendarConnection(connection.transport, signal))),
    { connection, revision: useEventCount('focus', 'online'), pollMs: PROBE_INTERVAL_MS },
  )
  return data === true
}
