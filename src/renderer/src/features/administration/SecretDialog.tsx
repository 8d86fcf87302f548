import { type FormEvent, type ReactNode, useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { SecretField } from '@renderer/kit/controls/SecretField'
import type { SaveOptions } from '@renderer/kit/lib/createSaving'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import './SecretDialog.css'

export interface SecretDialogProps {
  /** What the secret belongs to. It begins the toast for those who have left. */
  appLabel: string
  /** Absent: "Add …". */
  title?: string
  description: ReactNode
  /** Where people get one. */
  links?: readonly { label: string; href: string }[]
  fieldLabel: string
  placeholder?: string
  /** Absent: "Add …". */
  submitLabel?: string
  /** Further fields, above the secret. */
  children?: ReactNode
  /** Those are filled in. */
  isComplete?: boolean
  /** What people read once it is stored. */
  done: string
  failure?: SaveOptions['failure']
  /** Stores the secret, which comes without the blanks around it. */
  onSave(secret: string, signal: AbortSignal): Promise<unknown>
  /** It is stored: close the dialog, and say so with `done`. */
  onDone(done: string): void
  onClose(): void
}

/** Asks for a key or a token that is sent once and never shown again. It is gone with the dialog. */
export function SecretDialog(props: SecretDialogProps) {
  const { appLabel, title = `Add ${appLabel}`, submitLabel = `Add ${appLabel}` } = props
  const { description, links = [], fieldLabel, placeholder, children, isComplete = true } = props
  const { done, failure, onSave, onDone, onClose } = props
  const [typed, setTyped] = useState('')
  const secret = typed.trim()
  const { save, isSaving, error } = useDeploymentSaving(appLabel, { done })
  const canSave = secret !== '' && isComplete

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (!canSave) return
    const options = { secrets: [secret], ...(failure && { failure }) }
    if (await save((signal) => onSave(secret, signal), options)) onDone(done)
  }

  return (
    <AppModal
      ariaLabel={title}
      title={title}
      wrapTitle
      description={description}
      closeLabel={`Cancel ${appLabel} setup`}
      onClose={isSaving ? () => {} : onClose}
    >
      <form className="secret-dialog" onSubmit={(event) => void submit(event)}>
        {error && <FormMessage role="alert">{error}</FormMessage>}
        {children}
        <SecretField
          autoFocus
          label={fieldLabel}
          placeholder={placeholder}
          value={typed}
          readOnly={isSaving}
          onChange={({ target }) => setTyped(target.value)}
        />
        {links.length > 0 && (
          <p className="secret-dialog-links">
            {links.map(({ label, href }) => (
              <a key={href} href={href} target="_blank" rel="noreferrer">
                {label}
              </a>
            ))}
          </p>
        )}
        <div className="app-modal-actions">
          <Button waiting={isSaving} onClick={onClose}>
            Cancel
          </Button>
          <Button
            type="submit"
            variant="primary"
            loading={isSaving}
            disabled={!canSave && 'Fill in the form first.'}
          >
            {isSaving ? 'Saving…' : submitLabel}
          </Button>
        </div>
      </form>
    </AppModal>
  )
}
