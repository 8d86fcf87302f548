/*
 * Asks for confirmation before an account is deactivated, reactivated or deleted, and runs the
 * request that the caller supplies. Confirming passes onConfirm to save; success is reported
 * through onDone, and closing the dialog is left to the caller.
 */
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import type { SaveOptions } from '@renderer/kit/lib/createSaving'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'

/**
 * The title doubles as the label of the confirm button, and the question is completed by the email
 * and a question mark, as in "Deactivate" followed by the address.
 */
const CHANGES = {
  deactivate: { title: 'Deactivate account', question: 'Deactivate' },
  reactivate: { title: 'Reactivate account', question: 'Reactivate' },
  delete: { title: 'Delete account', question: 'Permanently delete inactive account' },
} as const

export type AccountChange = keyof typeof CHANGES

interface AccountChangeDialogProps extends Pick<SaveOptions, 'hasArrived'> {
  kind: AccountChange
  email: string
  /** What people read once it has happened. */
  done: string
  onConfirm(): Promise<unknown>
  onDone(done: string): void
  onClose(): void
}

/** Asks first: a colleague who was clicked on by mistake could not work any more. */
export function AccountChangeDialog(props: AccountChangeDialogProps) {
  const { kind, email, done, hasArrived, onConfirm, onDone, onClose } = props
  const { title, question } = CHANGES[kind]
  const { save, isSaving, error } = useDeploymentSaving(email, { done, hasArrived })

  async function run() {
    // When save does not succeed, onDone is skipped, so the dialog stays open, shows the error and
    // can be confirmed again.
    if (await save(onConfirm)) onDone(done)
  }

  return (
    <ConfirmDialog
      title={title}
      ariaLabel="Confirm account action"
      closeLabel="Close account action"
      confirmLabel={title}
      danger={kind === 'delete'}
      busy={isSaving}
      onConfirm={() => void run()}
      onClose={onClose}
    >
      {question} {email}?{error && <FormMessage role="alert">{error}</FormMessage>}
    </ConfirmDialog>
  )
}
