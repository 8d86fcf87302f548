import { isRecord } from '@shared/json/records'
import { useIsOffered } from '@renderer/services/reading/useIsOffered'
import type { Connection } from '@renderer/services/session/connection'

const PROBE_INTERVAL_MS = 30_000

const isUsable = (connection: unknown): boolean =>
  isRecord(connection) &&
  (connection.provider === 'google' || connection.provider === 'microsoft') &&
  connection.reconnect_required !== true

async function hasUsableCalendar({ transport }: Connection, signal: AbortSignal) {
  const answer = await transport.fetchLoomwellJson('/calendar/cached-sources?limit=1', { signal })
  const connections = isRecord(answer) ? answer.connections : null
  return Array.isArray(connections) && connections.some(isUsable)
}

/** Whether the person has a calendar that the deployment can read. It may be connected anywhere, at any time. */
export const useCalendarConnection = (connection: Connection | null): boolean =>
  useIsOffered(connection, hasUsableCalendar, { pollMs: PROBE_INTERVAL_MS }) === true
