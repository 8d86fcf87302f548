/*
 * Shows one person with their status, a role selector and a menu of account actions. A role change
 * is handed to the caller and awaited here, while the menu only tells the caller which dialog to
 * open. Nobody can change their own account through this row, nor one they may not manage.
 */
import { useState } from 'react'
import { choiceOf } from '@renderer/kit/controls/choiceOf'
import { RowActionsMenu } from '@renderer/kit/controls/RowActionsMenu'
import { Select } from '@renderer/kit/controls/Select'
import { StatusPill } from '@renderer/kit/controls/StatusPill'
import { dateAndTime, dateOnly } from '@renderer/kit/lib/dateAndTime'
import { PersonRow } from '@renderer/kit/settings/PersonRow'
import type { AdminUser, WorkspaceRole } from '@renderer/services/loomwell/admin/adminRecords'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import './UserRow.css'

const ROLES: readonly { value: WorkspaceRole; label: string }[] = [
  { value: 'member', label: 'Member' },
  { value: 'admin', label: 'Admin' },
  { value: 'super_admin', label: 'Super admin' },
]

export type UserAction = 'password' | 'deactivate' | 'delete'

interface UserRowProps {
  user: AdminUser
  /**
   * Makes both the role selector and the menu wait.
   */
  isSaving: boolean
  /** Resolves when the list shows the role that holds now. */
  onChangeRole(role: WorkspaceRole): Promise<void>
  onOpen(action: UserAction, user: AdminUser): void
}

export function UserRow({ user, isSaving, onChangeRole, onOpen }: UserRowProps) {
  const { email, full_name, id, is_active } = user
  // The role just picked, shown in place of user.role until the change is settled; undefined means
  // the list's own role is shown.
  const [chosen, setChosen] = useState<WorkspaceRole>()
  const isSelf = useCurrentUser()?.id === id
  // Either the reason why the controls are disabled or false. Only a can_manage of exactly true
  // unlocks them, so a missing value locks the row too.
  const obstacle = isSelf
    ? 'You cannot change your own account here.'
    : user.can_manage !== true && 'You cannot manage this person.'

  async function change(next: WorkspaceRole) {
    setChosen(next)
    await onChangeRole(next)
    // Waits for onChangeRole, since dropping the choice sooner would show the old role for a
    // moment. If the change was not saved, the selector returns to the role in the list.
    setChosen(undefined)
  }

  return (
    <PersonRow name={full_name} email={email} isSelf={isSelf} note={factsOf(user)}>
      <StatusPill tone={is_active ? 'good' : 'neutral'}>
        {is_active ? 'Active' : 'Removed'}
      </StatusPill>
      <Select
        appearance="plain"
        className="user-role"
        aria-label={`Role for ${full_name || email}`}
        disabled={isSelf ? 'You cannot change your own workspace role.' : obstacle}
        waiting={isSaving}
        {...choiceOf(ROLES, chosen ?? user.role)}
        onChange={(next) => void change(next)}
      />
      <RowActionsMenu
        label={`Actions for ${full_name || email}`}
        disabled={obstacle}
        waiting={isSaving}
        actions={[
          {
            label: 'Reset password',
            disabled: !is_active && 'This person was removed.',
            onSelect: () => onOpen('password', user),
          },
          {
            label: 'Deactivate',
            hidden: !is_active,
            onSelect: () => onOpen('deactivate', user),
          },
          {
            label: 'Delete',
            danger: true,
            hidden: is_active,
            // Offered only for inactive accounts, where Deactivate is hidden, so an active person
            // has to be deactivated before they can be deleted.
            onSelect: () => onOpen('delete', user),
          },
        ]}
      />
    </PersonRow>
  )
}

/**
 * A missing joining date drops its part altogether, whereas the other two have fallbacks: with
 * nothing known, the note reads "Last active: Never · Invited by: Manual".
 */
function factsOf({ invited_by, joined_at, last_active_at }: AdminUser): string {
  const joined = timeOf(joined_at)
  const active = timeOf(last_active_at)
  return [
    joined && `Joined ${dateOnly.format(joined)}`,
    `Last active: ${active ? dateAndTime.format(active) : 'Never'}`,
    `Invited by: ${invited_by || 'Manual'}`,
  ]
    .filter(Boolean)
    .join(' · ')
}

function timeOf(text: string | null | undefined): Date | null {
  // Text that is no date gives an invalid Date instead of throwing; its time is NaN, which the
  // next line turns into null.
  const time = new Date(text ?? '')
  return Number.isNaN(time.getTime()) ? null : time
}
