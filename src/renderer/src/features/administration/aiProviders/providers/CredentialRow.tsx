/*
 * Shows whether a provider has a credential and opens a dialog that sets or replaces it. The row
 * holds whether the dialog is open and which authentication method is chosen; the dialog holds the
 * typed draft. Method and adapter type give the credential kind, and kind and draft give the
 * request body, without which nothing is sent. After a successful save the answered provider has
 * been shown in the settings and the dialog closes.
 */
import { type FormEvent, useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import '../../SecretDialog.css'
import { AuthMethodField, CredentialFields } from './CredentialRows'
import {
  type AuthMethod,
  authMethodOf,
  credentialBody,
  credentialKindOf,
  EMPTY_CREDENTIAL,
  secretsOf,
} from './credential'
import type { ManagementProps } from './managementProps'

/** Whether the deployment may use the provider. */
export function CredentialRow(props: ManagementProps) {
  const { auth_method, configured } = props.provider
  const [isOpen, setIsOpen] = useState(false)
  // The stored method is read once, when the row mounts. As the state lives here and not in the
  // dialog, a method picked there is still picked when the dialog is opened again.
  const [method, setMethod] = useState(() => authMethodOf(auth_method))
  const title = configured ? 'Rotate credential' : 'Set credential'
  return (
    <SettingRow label="Credential" help={`Credential: ${configured ? 'Configured' : 'Missing'}`}>
      <Button onClick={() => setIsOpen(true)}>{title}</Button>
      {isOpen && (
        <CredentialDialog
          {...props}
          title={title}
          method={method}
          onMethod={setMethod}
          onClose={() => setIsOpen(false)}
        />
      )}
    </SettingRow>
  )
}

/**
 * The method belongs to the row, so the dialog reports a change of it and does not keep a copy.
 */
interface CredentialDialogProps extends ManagementProps {
  title: string
  method: AuthMethod
  onMethod(method: AuthMethod): void
  onClose(): void
}

/** What was typed is gone with the dialog. */
function CredentialDialog(props: CredentialDialogProps) {
  const { settings, provider, title, method, onMethod, onClose } = props
  const { id, name, adapter_type, configured } = provider
  // The dialog is mounted only while it is open, so each opening starts from the empty draft.
  const [draft, setDraft] = useState(EMPTY_CREDENTIAL)
  const { save, isSaving, error } = useDeploymentSaving(name, {
    done: `Credential saved for "${name}".`,
    tell: settings.notices.tellSuccess,
  })
  const kind = credentialKindOf(adapter_type, method)
  // Worked out anew at each render, so it follows both the typed draft and a change of method.
  const body = credentialBody(kind, draft)

  async function submit(event: FormEvent) {
    event.preventDefault()
    // The disabled button is not relied on alone: without a complete body the submit ends here.
    if (!body) return
    const write = async () =>
      settings.showProvider(await settings.client.setAiProviderCredential(id, body))
    // The dialog closes only when the save succeeds. Otherwise it stays with the draft, and the
    // error is shown above the fields.
    if (await save(write, { secrets: Object.values(secretsOf(draft)) })) onClose()
  }
  // While saving, the modal's own way of closing does nothing, so the dialog is still there to
  // show an error.
  return (
    <AppModal
      ariaLabel={`Credential for ${name}`}
      title={title}
      description="The existing secret cannot be viewed. Saving replaces it."
      onClose={isSaving ? () => {} : onClose}
    >
      <form className="secret-dialog" onSubmit={(event) => void submit(event)}>
        {error && <FormMessage role="alert">{error}</FormMessage>}
        {adapter_type === 'bedrock' && (
          <AuthMethodField method={method} isSaving={isSaving} onChange={onMethod} />
        )}
        <CredentialFields
          kind={kind}
          draft={draft}
          isStored={configured}
          isSaving={isSaving}
          onChange={(part) => setDraft({ ...draft, ...part })}
        />
        <div className="app-modal-actions">
          <Button waiting={isSaving} onClick={onClose}>
            Cancel
          </Button>
          <Button
            type="submit"
            variant="primary"
            loading={isSaving}
            disabled={!body && 'Fill in the credential first.'}
          >
            Save credential
          </Button>
        </div>
      </form>
    </AppModal>
  )
}
