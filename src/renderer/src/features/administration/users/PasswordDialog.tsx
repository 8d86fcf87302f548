/*
 * Lets an administrator type or generate a new password for one user and sends it to the
 * deployment. A typed password ends the dialog as soon as it is saved. A generated one switches
 * the dialog to a second state in which it can be read and copied, and success is reported to the
 * caller only on closing.
 */
import { RefreshCw } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { CopyButton } from '@renderer/kit/controls/CopyButton'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { TextField } from '@renderer/kit/controls/TextField'
import { createAdminApi } from '@renderer/services/loomwell/admin/adminApi'
import type { AdminUser } from '@renderer/services/loomwell/admin/adminRecords'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import { useClient } from '../useClient'
import { generatePassword } from './generatePassword'
import './PasswordDialog.css'

interface PasswordDialogProps {
  user: AdminUser
  onDone(message: string): void
  onClose(): void
}

/** Sets a password that the administrator passes on, so it can be read while the dialog is open. */
export function PasswordDialog({ user: { email, id }, onDone, onClose }: PasswordDialogProps) {
  const api = useClient(createAdminApi)
  const [password, setPassword] = useState('')
  // The latest generated password, kept apart from the field so that submit can compare the two.
  // Changing even one character of it makes the password count as typed, and the dialog then ends
  // on success.
  const [generated, setGenerated] = useState('')
  // Once true, the field is read-only, Copy replaces Generate, Close replaces the other buttons,
  // and a click on the backdrop no longer closes the dialog.
  const [isSet, setIsSet] = useState(false)
  const done = `Password set for ${email}.`
  // Given anew on each render, so that secrets holds the password now in the field, which is the
  // one submit sends.
  const { save, isSaving, error } = useDeploymentSaving(email, { done, secrets: [password] })

  function generate() {
    const next = generatePassword()
    setGenerated(next)
    setPassword(next)
  }
  async function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // The form is still mounted after a generated password was set, so isSet has to turn away a
    // second submit. A save that fails also ends here, leaving the dialog open with its error.
    if (!password || isSet || !(await save(() => api.setAdminPassword(id, password)))) return
    // Nobody has typed a generated one: it stays until the administrator has read it.
    if (password === generated) setIsSet(true)
    else onDone(done)
  }
  // After a generated password was set, closing must still go through onDone, because submit held
  // that report back. While saving, the modal gets an empty function in place of this one.
  const close = () => (isSet ? onDone(done) : onClose())

  return (
    <AppModal
      ariaLabel="Reset password"
      title="Reset password"
      description={
        <>
          Set a new password for <b>{email}</b>.
        </>
      }
      closeOnBackdrop={!isSet}
      onClose={isSaving ? () => {} : close}
    >
      <form onSubmit={(event) => void submit(event)}>
        <div className="new-password">
          <TextField
            autoFocus
            label="New password"
            placeholder="Enter a new password"
            autoComplete="off"
            spellCheck={false}
            readOnly={isSaving || isSet}
            value={password}
            onChange={({ target }) => setPassword(target.value)}
          />
          {isSet ? (
            <CopyButton label="Copy password" text={password} variant="default" size="md" />
          ) : (
            <Button size="md" waiting={isSaving} onClick={generate}>
              <RefreshCw />
              Generate
            </Button>
          )}
        </div>
        {error && <FormMessage role="alert">{error}</FormMessage>}
        {isSet && (
          <FormMessage tone="ok" role="status">
            {done} It is shown only here: pass it on before you close this.
          </FormMessage>
        )}
        <div className="app-modal-actions">
          {isSet ? (
            <Button variant="primary" onClick={close}>
              Close
            </Button>
          ) : (
            <>
              <Button waiting={isSaving} onClick={onClose}>
                Cancel
              </Button>
              <Button
                type="submit"
                variant="primary"
                loading={isSaving}
                disabled={!password && 'Enter a password first.'}
              >
                Set password
              </Button>
            </>
          )}
        </div>
      </form>
    </AppModal>
  )
}
