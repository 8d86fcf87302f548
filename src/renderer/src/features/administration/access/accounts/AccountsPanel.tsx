/*
 * Shows the accounts as a searchable list that loads in pages, and opens a dialog for the action
 * picked in a row. The search text and the access revision both go into the paged list, which
 * supplies the rows and the state of the footer below them. A row's menu hands its kind of action
 * and its account up to the panel, whose state mounts the dialog. Once the dialog reports that it
 * is done, the panel closes it, keeps its message as a notice and reads the list again.
 */
import { memo, useCallback, useState } from 'react'
import { RowActionsMenu } from '@renderer/kit/controls/RowActionsMenu'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { StatusPill } from '@renderer/kit/controls/StatusPill'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { PersonRow } from '@renderer/kit/settings/PersonRow'
import { RefreshButton } from '@renderer/kit/settings/RefreshButton'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import type { AccessAccount } from '@renderer/services/loomwell/access/accessRecords'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { usePagedList } from '@renderer/services/reading/pagedList'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import { useAccessProfile } from '../../knownAccess'
import { useAccessApi } from '../useAccessApi'
import { AccountDialog, type AccountDialogKind } from './AccountDialog'

/** The people with an account. What they may do is shown elsewhere, to fewer people. */
export function AccountsPanel() {
  const api = useAccessApi()
  const { revision } = useAccessProfile()
  const [query, setQuery] = useState('')
  // Undefined while no dialog is open. Kind and account are set together, so the dialog never gets
  // one without the other, and it keeps the account as it was when the menu entry was chosen, even
  // if the list is refreshed meanwhile.
  const [action, setAction] = useState<{ kind: AccountDialogKind; account: AccessAccount }>()
  const [notice, setNotice] = useState('')
  const accounts = usePagedList((page) => api.listAccounts(page), {
    idOf: ({ id }) => id,
    query,
    revision,
    remembered: 'accounts',
  })

  // Has to stay the same function between renders: the rows are memoized, and a new function for
  // each key typed in the search would render all of them again. The old notice is cleared first,
  // so that a success from before does not stand there during the next action.
  const open = useCallback((kind: AccountDialogKind, account: AccessAccount) => {
    setNotice('')
    setAction({ kind, account })
  }, [])

  return (
    <SettingsGroup
      title="Accounts"
      isFirst
      caption="People with an account on this Deployment. Access details are available separately to people with View Access."
    >
      <div className="settings-list-tools">
        <SearchField
          label="Search accounts"
          placeholder="Search by name or email"
          value={query}
          onChange={setQuery}
        />
        <RefreshButton
          label="Refresh accounts"
          isRefreshing={accounts.isAnswered && accounts.isLoading}
          onRefresh={accounts.refresh}
        />
      </div>
      <ul className="settings-rows" aria-label="Account list" aria-busy={accounts.isLoading}>
        {accounts.items.map((account) => (
          <AccountRow key={account.id} account={account} onOpen={open} />
        ))}
      </ul>
      <ListRest
        {...accounts}
        error={accounts.error && formatLoomwellError(accounts.error)}
        hasItems={accounts.items.length > 0}
        hasMore={accounts.nextOffset !== null}
        texts={{
          loading: 'Loading accounts…',
          empty: 'No accounts found.',
          more: 'Load more accounts',
        }}
        onLoadMore={accounts.loadMore}
        onRetry={accounts.refresh}
      />
      {action && (
        <AccountDialog
          {...action}
          onClose={() => setAction(undefined)}
          onDone={(message) => {
            // The message goes to the panel because the dialog unmounts here. The refresh is what
            // brings a changed status, or a missing account, into the rows.
            setAction(undefined)
            setNotice(message)
            accounts.refresh()
          }}
        />
      )}
      <SettingsNotice notice={notice ? { kind: 'success', message: notice } : null} />
    </SettingsGroup>
  )
}

interface AccountRowProps {
  account: AccessAccount
  onOpen(kind: AccountDialogKind, account: AccessAccount): void
}

/** There may be thousands, which a key in the search or a dialog does not concern. */
const AccountRow = memo(function AccountRow({ account, onOpen }: AccountRowProps) {
  const { email, full_name, id, status } = account
  const isSelf = useCurrentUser()?.id === id
  // Every status other than 'active' counts as inactive. Such an account offers Reactivate and
  // Delete, an active one offers Deactivate instead, so an account has to be deactivated before
  // this menu lets anybody delete it.
  const isActive = status === 'active'
  const entry = (label: string, kind: AccountDialogKind, hidden = false) => ({
    label,
    hidden,
    danger: kind === 'delete',
    onSelect: () => onOpen(kind, account),
  })
  return (
    <PersonRow name={full_name} email={email} isSelf={isSelf}>
      <StatusPill tone={isActive ? 'good' : 'neutral'}>
        {isActive ? 'Active' : 'Inactive'}
      </StatusPill>
      <RowActionsMenu
        label={`Actions for ${full_name || email}`}
        disabled={isSelf && 'You cannot change your own account here.'}
        actions={[
          entry('Password options', 'password'),
          entry('Deactivate', 'deactivate', !isActive),
          entry('Reactivate', 'reactivate', isActive),
          entry('Delete', 'delete', isActive),
        ]}
      />
    </PersonRow>
  )
})
