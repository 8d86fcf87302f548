/*
 * Shows the history of tool server connections as a table of one page, which the cursor in before
 * selects. Null stands for the newest page, and "Older events" moves the cursor to the next value
 * that came with the current page. A new page takes the place of the one shown and is not appended
 * to it. "Refresh from latest" leads back to the newest page from anywhere.
 */
import { useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import {
  type ConnectionEvent,
  readConnectionLog,
} from '@renderer/services/loomwell/admin/connectionLog'
import { isNotOffered } from '@renderer/services/loomwell/transport'
import { useResource } from '@renderer/services/reading/useResource'
import { LogTable, LogTime } from '../LogTable'
import { useOwnConnection } from '../useClient'
import './ConnectionLogPanel.css'

/**
 * The words for known event types; one that is missing here is shown by its raw name, so a new
 * type still appears in the table.
 */
const EVENTS = new Map([
  ['connection_created', 'Added'],
  ['connection_updated', 'Edited'],
  ['connection_removed', 'Removed'],
  ['oauth_authorized', 'Authorized'],
  ['oauth_revoked', 'Authorization revoked'],
  ['auth_failed', 'Authentication failed'],
])
/**
 * The order has to match the cells in EventRow, which are written out by hand.
 */
const COLUMNS = ['When', 'Who', 'Connection', 'Event', 'Destination', 'Authentication']

/** What has happened to connections with tool servers, one page at a time. */
export function ConnectionLogPanel() {
  const { transport } = useOwnConnection()
  // Just the current cursor is kept, so there is no way back page by page, only to the newest one.
  const [before, setBefore] = useState<string | null>(null)
  // The cursor is part of both the key and the remembered name, so that every page is read and
  // remembered apart from the others.
  const page = useResource((signal) => readConnectionLog(transport, before, signal), {
    key: before,
    remembered: `connection log ${before}`,
  })
  // Until a page is there, the defaults give an empty table and no older page.
  const { events = [], next = null } = page.data ?? {}

  function readLatest() {
    // Setting null again would change no state and thus read nothing, so the newest page is
    // refreshed directly. From an older page the change of cursor brings about the read.
    if (before === null) void page.refresh()
    else setBefore(null)
  }

  return (
    <SettingsGroup
      isFirst
      title="MCP connection log"
      caption="Configuration and authorization history. Adding a connection does not require approval from this log."
      actions={
        <Button loading={page.refreshing && page.data !== null} onClick={readLatest}>
          Refresh from latest
        </Button>
      }
    >
      {events.length > 0 && (
        <LogTable className="connection-log" columns={COLUMNS}>
          {events.map((event) => (
            <EventRow key={event.id} {...event} />
          ))}
        </LogTable>
      )}
      <ListRest
        isLoading={page.loading}
        isAnswered={page.data !== null}
        hasItems={events.length > 0}
        error={page.error && wordFailure(page.error)}
        texts={{
          loading: 'Loading connection log…',
          empty: 'No recorded connection changes.',
          more: 'Older events',
        }}
        hasMore={next !== null && !page.error}
        onLoadMore={() => setBefore(next)}
        onRetry={() => void page.refresh()}
      />
    </SettingsGroup>
  )
}

/**
 * Tells a deployment without this log from a read that failed; the details of the error itself are
 * not shown.
 */
const wordFailure = (error: Error) =>
  isNotOffered(error)
    ? 'This Deployment does not provide a connection log.'
    : 'Could not load the MCP connection log.'

/**
 * Empty values get words or a dash, while their titles are left out when null, so no tooltip says
 * "null".
 */
function EventRow(event: ConnectionEvent) {
  const { actor_name, authentication, event_type, host, occurred_at, server_label, shared } = event
  return (
    <tr>
      <td>
        <LogTime at={occurred_at} />
      </td>
      <td title={actor_name ?? undefined}>{actor_name || 'Unavailable'}</td>
      <td title={server_label}>
        <b>{server_label}</b> · {shared ? 'Shared' : 'Personal'}
      </td>
      <td className={event_type === 'auth_failed' ? 'log-failure' : undefined}>
        {EVENTS.get(event_type) ?? event_type}
      </td>
      <td title={host ?? undefined}>{host || '—'}</td>
      <td>{authentication || '—'}</td>
    </tr>
  )
}
