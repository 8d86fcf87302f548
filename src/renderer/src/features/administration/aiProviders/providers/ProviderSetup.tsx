/*
 * Turns a preset into a new provider through a form whose draft outlives the component.
 * `ProviderSetup` loads the kept draft and hands it to `SetupFields`, which derives the credential
 * kind, the request body and any problem from it on each render. Secrets are held apart in
 * component state and joined to the draft only for display and sending. Saving and cancelling both
 * forget the draft, and then the caller decides which view follows.
 */
import { type FormEvent, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import { BackButton } from '@renderer/kit/controls/BackButton'
import { FieldRow } from '@renderer/kit/settings/FieldRow'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import type { AiProviderPreset } from '@renderer/services/loomwell/aiProviders/aiProviderRecords'
import { useKeptValue } from '@renderer/services/drafts/useKeptValue'
import { useOwnConnection } from '../../useClient'
import type { AiSettings } from '../aiSettingsOf'
import { type CredentialDraft, credentialKindOf, NO_SECRETS, secretsOf } from './credential'
import { AuthMethodRow, CredentialRows } from './CredentialRows'
import { hasBaseUrl, isSetupForm, newProviderOf, type SetupForm, setupOf } from './setupForm'
import { SetupModels } from './SetupModels'
import { useProviderCreation } from './useProviderCreation'
import { WorkspaceRow } from './WorkspaceRow'

interface ProviderSetupProps {
  settings: AiSettings
  preset: AiProviderPreset
  onBack(): void
  onCreated(id: string): void
}

/** Makes a provider out of a preset. What was typed is kept until it is saved or cancelled, without the secrets. */
export function ProviderSetup(props: ProviderSetupProps) {
  const { preset, onBack } = props
  const connection = useOwnConnection()
  // While `kept` is undefined no fields are rendered, so nothing can be typed over a draft that is
  // not there yet. Null means that there is no draft, and the form starts from the preset.
  const [kept, keep] = useKeptValue<SetupForm>(connection, 'ai-provider', preset.key, isSetupForm)
  return (
    <SettingsGroup
      isFirst
      back={<BackButton onClick={onBack}>Provider choices</BackButton>}
      title={`Add ${preset.name}`}
      caption="The preset catalog is copied now and remains editable for this provider."
    >
      {kept !== undefined && (
        <SetupFields {...props} form={kept ?? setupOf(preset)} onChange={keep} />
      )}
    </SettingsGroup>
  )
}

interface SetupFieldsProps extends ProviderSetupProps {
  form: SetupForm
  /** Null forgets it. */
  onChange(form: SetupForm | null): void
}

function SetupFields(props: SetupFieldsProps) {
  const { settings, preset, form, onChange, onBack, onCreated } = props
  /** They last as long as this form. */
  const [secrets, setSecrets] = useState(NO_SECRETS)
  // The secrets come last because the draft carries the same three keys as empty strings, which
  // would otherwise win.
  const credential = { ...form.credential, ...secrets }
  const kind = credentialKindOf(preset.adapter_type, form.method)
  // Either the body to send or a sentence saying what is missing; the type alone tells them apart.
  const body = newProviderOf(preset, { ...form, credential })
  const problem = typeof body === 'string' ? body : undefined
  const { create, isSaving } = useProviderCreation(settings)

  function edit(part: Partial<SetupForm>) {
    const next = { ...form, ...part }
    // A form that equals its starting state is not worth keeping. Changing the name and then
    // changing it back ends with null, and so does typing nothing but an API key, since secrets
    // are blanked before the comparison.
    onChange(hasSameContent(next, setupOf(preset)) ? null : next)
  }
  function editCredential(part: Partial<CredentialDraft>) {
    const next = { ...credential, ...part }
    // Each credential edit is split in two: the secrets go to local state, and the draft gets the
    // rest with the secret keys blanked. Leaving out the blanking would hand the secrets to
    // `useKeptValue`.
    setSecrets(secretsOf(next))
    edit({ credential: { ...next, ...NO_SECRETS } })
  }
  async function submit(event: FormEvent) {
    event.preventDefault()
    // The form's submit event can come without the button, so an incomplete body is stopped here
    // as well.
    if (typeof body === 'string') return
    const id = await create(body, Object.values(secrets))
    // Without an id the draft and the secrets stay, so people can try again without retyping.
    if (!id) return
    // The draft is dropped before the view changes, so choosing this preset again starts afresh.
    onChange(null)
    onCreated(id)
  }
  function cancel() {
    // The provider store outlasts this form. Without this call it would still hold what was sent
    // before, and the next provider could be matched with it.
    settings.providerStore.forget()
    onChange(null)
    onBack()
  }

  return (
    <form onSubmit={(event) => void submit(event)}>
      <FieldRow
        autoFocus
        label="Configuration name"
        readOnly={isSaving}
        value={form.name}
        onChange={(name) => edit({ name })}
      />
      {hasBaseUrl(preset) && (
        <FieldRow
          label="Base URL"
          type="url"
          placeholder="Provider API base URL"
          readOnly={isSaving}
          value={form.baseUrl}
          onChange={(baseUrl) => edit({ baseUrl })}
        />
      )}
      {preset.adapter_type === 'bedrock' && (
        <AuthMethodRow
          method={form.method}
          isSaving={isSaving}
          onChange={(method) => edit({ method })}
        />
      )}
      <CredentialRows
        kind={kind}
        draft={credential}
        isSaving={isSaving}
        onChange={editCredential}
      />
      {preset.supports_anthropic_workspace && (
        <WorkspaceRow
          value={form.workspaceId}
          isSaving={isSaving}
          onChange={(workspaceId) => edit({ workspaceId })}
        />
      )}
      <SetupModels preset={preset} form={form} isSaving={isSaving} onChange={edit} />
      <SettingRow label="Activate after saving">
        <SlideToggle
          label="Activate after saving"
          checked={form.isActive}
          waiting={isSaving}
          onChange={(isActive) => edit({ isActive })}
        />
      </SettingRow>
      <footer className="settings-actions">
        <Button waiting={isSaving} onClick={cancel}>
          Cancel
        </Button>
        <SaveButton type="submit" isSaving={isSaving} problem={problem}>
          Save provider
        </SaveButton>
      </footer>
    </form>
  )
}
