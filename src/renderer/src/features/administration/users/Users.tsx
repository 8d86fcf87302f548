/*
 * Loads the accounts, lists them and carries out what is chosen in their rows. Role changes are
 * saved directly, while the other actions open a dialog that saves for itself. Both ways end in
 * reading the list again, so that the rows show what the deployment holds. Messages go up through
 * tell to the notice that the parent displays.
 */
import { useState } from 'react'
import type { SaveOptions } from '@renderer/kit/lib/createSaving'
import { ListRest } from '@renderer/kit/settings/ListRest'
import { createAdminApi } from '@renderer/services/loomwell/admin/adminApi'
import type { AdminUser, WorkspaceRole } from '@renderer/services/loomwell/admin/adminRecords'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import { useResource } from '@renderer/services/reading/useResource'
import { useClient } from '../useClient'
import { AccountChangeDialog } from './AccountChangeDialog'
import { PasswordDialog } from './PasswordDialog'
import { type UserAction, UserRow } from './UserRow'

interface UsersProps {
  showsDeactivated: boolean
  tell: NonNullable<SaveOptions['tell']>
}

export function Users({ showsDeactivated, tell }: UsersProps) {
  const api = useClient(createAdminApi)
  const list = useResource(() => api.listUsers(), { remembered: 'users' })
  // One saving is shared by all rows, so while one role is being saved every row waits.
  const { save, isSaving } = useDeploymentSaving('User role', { done: 'User role updated.', tell })
  // Keeps the user as they were when the action was chosen, so an open dialog does not depend on
  // the row still being listed.
  const [action, setAction] = useState<{ kind: UserAction; user: AdminUser }>()
  const users = list.data ?? []
  // Filtered here from the full list, so showing deactivated people needs no new request. The
  // hasItems flag below follows this result, not the number of users loaded.
  const shown = users.filter((user) => showsDeactivated || user.is_active)

  /** After a lost answer the list tells whether the change has taken effect. */
  const hasArrived = (id: string, isDone: (user?: AdminUser) => boolean) => async () =>
    isDone((await api.listUsers()).find((user) => user.id === id))

  async function changeRole({ id }: AdminUser, role: WorkspaceRole) {
    await save(() => api.updateUserRole(id, role), {
      hasArrived: hasArrived(id, (user) => user?.role === role),
    })
    // Runs whether or not the role was saved, and is awaited because UserRow shows the picked role
    // until this promise resolves.
    await list.refresh()
  }
  function open(kind: UserAction, user: AdminUser) {
    // Clears the message of an earlier action, so that it does not stand beside the new dialog.
    tell(null)
    setAction({ kind, user })
  }
  // Shared by all the dialogs below: each is unmounted by clearing action, and only onDone also
  // reports success and reads the list again.
  const dialog = {
    onClose: () => setAction(undefined),
    onDone(message: string) {
      setAction(undefined)
      tell({ kind: 'success', message })
      // Not awaited, as the dialog has already been dismissed and nothing here depends on the
      // result.
      void list.refresh()
    },
  }

  return (
    <>
      <ul className="settings-rows" aria-label="Users">
        {shown.map((user) => (
          <UserRow
            key={user.id}
            user={user}
            isSaving={isSaving}
            onChangeRole={(role) => changeRole(user, role)}
            onOpen={open}
          />
        ))}
      </ul>
      <ListRest
        isLoading={list.loading}
        isAnswered={list.data !== null}
        hasItems={shown.length > 0}
        error={list.error && formatLoomwellError(list.error)}
        texts={{ loading: 'Loading users…', empty: 'No users found.' }}
        onRetry={() => void list.refresh()}
      />
      {action?.kind === 'password' && <PasswordDialog {...dialog} user={action.user} />}
      {action?.kind === 'deactivate' && (
        <AccountChangeDialog
          {...dialog}
          kind="deactivate"
          email={action.user.email}
          done="User deactivated."
          hasArrived={hasArrived(action.user.id, (user) => user?.is_active === false)}
          onConfirm={() => api.deactivateUser(action.user.id)}
        />
      )}
      {action?.kind === 'delete' && (
        <AccountChangeDialog
          {...dialog}
          kind="delete"
          email={action.user.email}
          done="User deleted."
          hasArrived={hasArrived(action.user.id, (user) => !user)}
          onConfirm={() => api.deleteUser(action.user.id)}
        />
      )}
    </>
  )
}
