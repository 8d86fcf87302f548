/*
 * Shows the dialog for one account, which either confirms a change of its status or offers the
 * password options. The kind decides which of the two is rendered. A change of status is handed to
 * AccountChangeDialog together with its write and a way to find out whether it arrived. The
 * password options run their two writes through one shared saving. Success is reported through
 * onDone as a full sentence.
 */
import { type FormEvent, useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { SecretField } from '@renderer/kit/controls/SecretField'
import type { AccessAccount } from '@renderer/services/loomwell/access/accessRecords'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import { type AccountChange, AccountChangeDialog } from '../../users/AccountChangeDialog'
import { useAccessApi } from '../useAccessApi'

/**
 * Serves the check, the hint and the reason on the button, so the three agree. The length counts
 * as typed, blanks included.
 */
const SHORTEST_PASSWORD = 12

/**
 * Each text completes a sentence that begins with the email of the account.
 */
const DONE = {
  deactivate: 'was deactivated',
  reactivate: 'was reactivated',
  delete: 'was deleted',
}
/** By the status that the account has after a change whose answer got lost; undefined once it is gone. */
const IS_DONE: Readonly<Record<AccountChange, (status: string | undefined) => boolean>> = {
  // An account that is gone does not count as deactivated, hence the check for undefined besides
  // the one for the status.
  deactivate: (status) => status !== undefined && status !== 'active',
  reactivate: (status) => status === 'active',
  delete: (status) => status === undefined,
}

export type AccountDialogKind = AccountChange | 'password'

interface AccountDialogProps {
  account: AccessAccount
  onClose(): void
  /** Gets what has happened, in words. */
  onDone(message: string): void
}

export function AccountDialog({
  kind,
  ...props
}: AccountDialogProps & { kind: AccountDialogKind }) {
  return kind === 'password' ? (
    <PasswordDialog {...props} />
  ) : (
    <ChangeDialog kind={kind} {...props} />
  )
}

function ChangeDialog(props: AccountDialogProps & { kind: AccountChange }) {
  const { account, kind, ...dialog } = props
  const api = useAccessApi()
  // The functions are called as members of this object, so they must not rely on being called on
  // api.
  const write = {
    deactivate: api.deactivateAccount,
    reactivate: api.reactivateAccount,
    delete: api.deleteAccount,
  }
  async function hasArrived() {
    // The search by email may return other accounts too, so the id decides. If the account is not
    // among them, the status is undefined, which means done for a deletion and not done for the
    // other two.
    const { items } = await api.listAccounts({ q: account.email })
    return IS_DONE[kind](items.find(({ id }) => id === account.id)?.status)
  }
  return (
    <AccountChangeDialog
      {...dialog}
      kind={kind}
      email={account.email}
      done={`${account.email} ${DONE[kind]}.`}
      hasArrived={hasArrived}
      onConfirm={() => write[kind](account.id)}
    />
  )
}

function PasswordDialog({ account: { email, id }, onClose, onDone }: AccountDialogProps) {
  const api = useAccessApi()
  const [password, setPassword] = useState('')
  // Tells which button shows that it is loading. It keeps its value after the write has ended, so
  // it counts only together with isSaving.
  const [running, setRunning] = useState<'reset' | 'password'>()
  const { save, isSaving, error } = useDeploymentSaving(email)

  const isTooShort = password.length < SHORTEST_PASSWORD

  async function run(kind: 'reset' | 'password') {
    setRunning(kind)
    const done =
      kind === 'reset'
        ? `A password reset was sent to ${email}.`
        : `The new password of ${email} was set.`
    const write = () =>
      kind === 'reset' ? api.sendAccountPasswordReset(id) : api.setAccountPassword(id, password)
    // The password is named as a secret for both writes. If the write fails, onDone is not called
    // and the dialog stays open with the error.
    if (await save(write, { done, secrets: [password] })) onDone(done)
  }
  function submit(event: FormEvent) {
    event.preventDefault()
    // This check keeps a short password from being sent: 11 characters stop here, 12 go on.
    if (!isTooShort) void run('password')
  }

  return (
    <AppModal
      ariaLabel="Password options"
      title="Password options"
      description={`Password actions for ${email}.`}
      closeLabel="Close account action"
      onClose={isSaving ? () => {} : onClose}
    >
      {error && <FormMessage role="alert">{error}</FormMessage>}
      <form className="account-password" onSubmit={submit}>
        <SecretField
          autoFocus
          label="New password"
          hint={`At least ${SHORTEST_PASSWORD} characters.`}
          value={password}
          onChange={({ target }) => setPassword(target.value)}
        />
        <div className="app-modal-actions">
          <Button
            loading={isSaving && running === 'reset'}
            waiting={isSaving}
            onClick={() => void run('reset')}
          >
            Send password reset
          </Button>
          <Button
            variant="primary"
            type="submit"
            loading={isSaving && running === 'password'}
            disabled={isTooShort && `Enter at least ${SHORTEST_PASSWORD} characters first.`}
            waiting={isSaving}
          >
            Set password
          </Button>
        </div>
      </form>
    </AppModal>
  )
}
