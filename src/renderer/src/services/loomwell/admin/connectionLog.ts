/*
 * Reads the log of connections one page at a time, past the HTTP cache. Start with null for
 * `before`, then pass each page's `next` back until it is null. The page must be a record before
 * its rows are checked one by one.
 */
import { flag, having, nullable, text, type Checked } from '@shared/json/checks'
import { isRecord, textOf } from '@shared/json/records'
import { admit, admitRows } from '../invalidAnswer'
import type { LoomwellTransport } from '../transport'

const isConnectionEvent = having(
  { id: text, occurred_at: text, server_label: text, event_type: text },
  {
    actor_name: nullable(text),
    shared: flag,
    host: nullable(text),
    authentication: nullable(text),
  },
)
export type ConnectionEvent = Checked<typeof isConnectionEvent>

/** What has happened to connections with tool servers, the newest first. `before` is where the last page ended. */
export async function readConnectionLog(
  transport: LoomwellTransport,
  before: string | null,
  signal?: AbortSignal,
) {
  // The cursor is encoded because characters such as & or + would otherwise change the query.
  const query = before === null ? '' : `?before=${encodeURIComponent(before)}`
  const path = `/admin/mcp-connection-log${query}`
  const page = admit(
    await transport.fetchLoomwellJson(path, { cache: 'no-store', signal }),
    isRecord,
  )
  // An empty cursor counts as none, so paging ends there too.
  return {
    events: admitRows(page.events, isConnectionEvent),
    next: textOf(page.next_cursor) || null,
  }
}
