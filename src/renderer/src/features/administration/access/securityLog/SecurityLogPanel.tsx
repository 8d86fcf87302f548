/*
 * Shows security events page by page for the filters last applied, and exports events for the same
 * filters as a CSV file. Applied filters are the state that both share: they key the paged list
 * and go into the export request. The list turns the deployment's cursors into counted pages. An
 * export checks the person's right again before it saves anything, and its success notice lasts
 * only as long as the filters that it was made with.
 */
import { useRef, useState } from 'react'
import { withTimeLimit } from '@shared/async/timeLimit'
import { Button } from '@renderer/kit/controls/Button'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import type { SecurityLogQuery } from '@renderer/services/loomwell/access/accessApi'
import { createAssetClient } from '@renderer/services/loomwell/assets/assetClient'
import { formatLoomwellError, isRefusal } from '@renderer/services/loomwell/transport'
import { usePagedList } from '@renderer/services/reading/pagedList'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import { useAccessProfile } from '../../knownAccess'
import { useAccessApi } from '../useAccessApi'
import { SecurityLogFilters } from './SecurityLogFilters'
import './SecurityLogPanel.css'
import { SecurityLogTable } from './SecurityLogTable'

const PAGE = 100
const MOST_EXPORTED = 200
/**
 * Limits the wait for the exported file alone, not the time spent on saving it.
 */
const LIMIT_MS = 30_000

/** Who has signed in, changed access or was refused something, as far as the deployment keeps it. */
export function SecurityLogPanel() {
  const { revision } = useAccessProfile()
  const [filters, setFilters] = useState<SecurityLogQuery>({})
  const log = useSecurityLog(filters, revision)
  const { exportLog, isExporting, notice, error } = useExport(filters)

  function apply(next: SecurityLogQuery) {
    // A new object is stored even if its content is the same, which also takes away the notice of
    // an earlier export, as that is compared by identity.
    setFilters(next)
    // The same ones bring what has happened since.
    if (hasSameContent(next, filters)) log.refresh()
  }

  // An error takes precedence over a success notice, so the two never appear together.
  return (
    <SettingsGroup
      title="Security Log"
      isFirst
      caption="Operational review of metadata-only security events. This is not compliance proof."
      actions={
        <Button loading={isExporting} onClick={exportLog}>
          Export CSV
        </Button>
      }
    >
      <SecurityLogFilters onApply={apply} />
      {log.items.length > 0 && <SecurityLogTable events={log.items} isLoading={log.isLoading} />}
      <ListRest
        {...log}
        error={log.error && formatLoomwellError(log.error)}
        hasItems={log.items.length > 0}
        hasMore={log.nextOffset !== null}
        texts={{
          loading: 'Loading Security Log…',
          empty: 'No events found.',
          more: 'Load more events',
        }}
        onLoadMore={log.loadMore}
        onRetry={log.refresh}
      />
      <span className="visually-hidden">Access profile revision {revision}</span>
      <SettingsNotice
        notice={
          error
            ? { kind: 'error', message: error }
            : notice
              ? { kind: 'success', message: notice }
              : null
        }
      />
    </SettingsGroup>
  )
}

/** The deployment names each next page by a cursor; here pages are counted. */
function useSecurityLog(filters: SecurityLogQuery, revision: number) {
  const api = useAccessApi()
  // Maps a page number to the cursor that opens it. Page 0 has no entry, so its request goes out
  // without a cursor and starts at the beginning.
  const cursors = useRef(new Map<number, string>())
  // Fields that are undefined drop out of the JSON, so an open time range does not show up in the
  // key.
  const key = JSON.stringify(filters)
  return usePagedList(
    async ({ offset: page }) => {
      const cursor = cursors.current.get(page)
      const { events, next_cursor } = await api.querySecurityLog({
        ...filters,
        limit: PAGE,
        cursor,
      })
      // Reading page 0 stores the cursor for page 1, and so on, so a page has to be read before
      // the one after it. Reading a page again overwrites the cursor that follows it.
      if (next_cursor) cursors.current.set(page + 1, next_cursor)
      return { items: events, has_more: Boolean(next_cursor), next_offset: page + 1 }
    },
    { idOf: ({ id }) => id, key, revision, remembered: `security log ${key}` },
  )
}

/** The person may take their time to choose where the file goes. */
function useExport(filters: SecurityLogQuery) {
  const connection = useConnection()
  const api = useAccessApi()
  const [exported, setExported] = useState(filters)
  const { save, isSaving, error, notice } = useDeploymentSaving('Security Log export', {
    limitMs: undefined,
    done: 'Up to 200 events from the applied filters were exported. Hollin records this export.',
  })

  // Asks the deployment for the profile at this moment instead of using the one known to the
  // panel, which may be older than the latest change of access.
  async function maySee() {
    const { capabilities, phase } = await api.getProfile()
    return phase === 'active' && capabilities.includes('view_security_log')
  }
  /** Nobody hears of a file that they did not want, or may no longer have. */
  async function run({ clock, transport }: Connection) {
    // The time limit wraps only the request, because the step of saving may wait for the person.
    const file = await withTimeLimit(clock, LIMIT_MS, () =>
      api.exportSecurityLog({ ...filters, limit: MOST_EXPORTED }),
    ).catch(async (failure: unknown) => {
      // A refusal counts as quiet only if the right is really gone. If the person still has it, or
      // the failure is of another kind, the error is passed on and can be shown.
      if (isRefusal(failure) && !(await maySee())) return null
      throw failure
    })
    // The order matters: each step runs only if the one before succeeded. The right is checked
    // once more after the file has arrived, so a file is not written for somebody who lost it in
    // the meantime.
    const isSaved =
      file &&
      (await maySee()) &&
      (await createAssetClient(transport).saveBlobToDisk(file, 'security-log.csv'))
    // A refused export, a lost right and a file that was not saved all end in this same
    // AbortError, so none of them counts as done.
    if (!isSaved) throw new DOMException('No file was saved.', 'AbortError')
  }

  return {
    exportLog() {
      // Remembers which filters this export is about, before the work starts. Without a connection
      // nothing is saved.
      setExported(filters)
      if (connection) void save(() => run(connection))
    },
    isExporting: isSaving,
    error,
    // Once others are applied, it is about something else.
    notice: exported === filters ? notice : '',
  }
}
