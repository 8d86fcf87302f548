/*
 * Edits the Microsoft app registration: client ID, secret, directory ID and an optional Graph
 * address. Typed fields are laid over the stored setup for display, and on submit the same fields
 * are laid over a freshly read setup, so untouched fields keep their newest stored values. A new
 * client ID or directory ID brings up the reconnect warning, as does a conflict answer from the
 * deployment. The form stays mounted after saving, so a successful submit has to empty the typed
 * fields, the secret and the acknowledgement itself.
 */
import { type FormEvent, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { FieldRow } from '@renderer/kit/settings/FieldRow'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SecretRow } from '@renderer/kit/settings/SecretRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import {
  createOAuthSetupClient,
  isDirectoryTenantId,
  type MicrosoftOAuthSetup,
} from '@renderer/services/loomwell/oauthSetup/oauthSetupClient'
import { useListSaving } from '@renderer/services/saving/useListSaving'
import { typedFields } from '../typedFields'
import { useClient } from '../useClient'
import { CallbackRow } from './CallbackRow'
import type { MicrosoftClientProps } from './clientProps'
import { ReconnectWarning, useReconnecting } from './reconnecting'
import { isManagedHere, SourceBadge } from './SourceBadge'

/**
 * The conflict message is built from this text plus a request to tick the box, so it must stand as
 * complete sentences.
 */
const RECONNECT_WARNING =
  'Changing the Microsoft client requires every user to reconnect Microsoft — Microsoft sign-in, mail, calendar, OneDrive and SharePoint will fail until each user reconnects. Before saving, confirm the Entra app registration lists this exact Redirect URI under Authentication → Web and has a current client secret, or every reconnect attempt will fail too.'
/**
 * Serves only as the placeholder and as the sample in the error text; it is not filled in as a
 * value.
 */
const SOME_TENANT = '00000000-0000-0000-0000-000000000000'

interface Fields {
  clientId: string
  tenant: string
  graphBaseUrl: string
}
/**
 * Turns missing values into empty strings, so inputs stay controlled and comparisons need no null
 * checks. It is used for the setup on screen and again for the one read during saving.
 */
const fieldsOf = (setup: MicrosoftOAuthSetup): Fields => ({
  clientId: setup.client_id ?? '',
  tenant: setup.tenant ?? '',
  graphBaseUrl: setup.graph_base_url ?? '',
})

/**
 * Exported because the panel uses the same hook to empty the typed fields on refresh.
 */
export const useTypedFields = typedFields<Fields>()

interface MicrosoftClientFormProps extends MicrosoftClientProps {
  onClear(): void
}

export function MicrosoftClientForm({ setup, stored, tell, onClear }: MicrosoftClientFormProps) {
  const api = useClient(createOAuthSetupClient)
  const { save, isSaving } = useListSaving('Microsoft Entra ID', stored, { tell })
  const reconnecting = useReconnecting(RECONNECT_WARNING)
  /** What was not typed follows the stored setup. */
  const [typed, setTyped] = useTypedFields()
  const [typedSecret, setTypedSecret] = useState<string>()

  const before = fieldsOf(setup)
  // A key present in typed wins even when its value is "", so a field can be emptied without the
  // stored text coming back.
  const { clientId, tenant, graphBaseUrl } = { ...before, ...typed }
  const secret = typedSecret?.trim() ?? ''
  // A blank client ID asks for no secret, which allows the directory ID to be saved on its own.
  const needsSecret = clientId.trim() !== '' && !setup.has_client_secret && !secret
  const isTenant = isDirectoryTenantId(tenant)
  // Decides whether the warning is shown. A different Graph address or a new secret makes the form
  // changed but not replaced: with only graphBaseUrl edited, isReplaced is false and isChanged is
  // true, so Save works without the warning.
  const isReplaced = clientId.trim() !== before.clientId || tenant.trim() !== before.tenant
  const isChanged = isReplaced || graphBaseUrl.trim() !== before.graphBaseUrl || secret !== ''
  // The directory ID is checked first, so a form lacking both it and the secret names the
  // directory ID. When nothing is wrong the result is false.
  const problem = isTenant
    ? needsSecret && 'A new client needs its secret.'
    : 'Enter the directory ID first.'

  // If the screen shows client "A" and somebody stores "B" while a secret is being typed, the
  // pinned ID makes submit send "A" with that secret. Without the pin, the secret would go out
  // with "B".
  function typeSecret(next: string) {
    setTypedSecret(next)
    // It belongs to the client on screen, whatever a colleague stores meanwhile.
    if (before.clientId) setTyped({ clientId: before.clientId, ...typed })
  }

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (!isChanged || problem) return
    const write = async () => {
      const now = await api.getMicrosoftOAuthSetup()
      // The typed fields go on top of the setup just read. If only the Graph address was typed, a
      // directory ID stored by somebody else a moment ago is sent back unchanged.
      const wanted = { ...fieldsOf(now), ...typed }
      // An emptied client ID or Graph address is sent as null. A blank secret adds no key at all,
      // because spreading an empty string contributes nothing.
      const change = {
        client_id: wanted.clientId.trim() || null,
        ...(secret && { client_secret: secret }),
        tenant: wanted.tenant.trim(),
        graph_base_url: wanted.graphBaseUrl.trim() || null,
        acknowledge_reconnect: reconnecting.isAcknowledged,
      }
      // A conflict passes through send, which turns on the warning and throws again, so replace is
      // skipped and save receives the failure.
      stored.replace(await reconnecting.send(() => api.saveMicrosoftOAuthSetup(change, now)))
    }
    const done = 'Microsoft Entra ID setup saved.'
    const options = { done, failure: reconnecting.wordFailure, secrets: [secret] }
    // Leaves everything typed in place after a failure, ready for another attempt.
    if (!(await save(write, options))) return
    // From here the fields follow the stored setup again. Ending the reconnect question unticks
    // the box, so this consent does not carry over to the next change of client.
    setTyped({})
    setTypedSecret(undefined)
    reconnecting.end()
  }

  return (
    <SettingsGroup title="App registration" status={<SourceBadge {...setup} />}>
      <form onSubmit={(event) => void submit(event)}>
        <FieldRow
          label="Application (client) ID"
          placeholder="Not configured"
          spellCheck={false}
          readOnly={isSaving}
          value={clientId}
          onChange={(next) => setTyped({ ...typed, clientId: next })}
        />
        <SecretRow
          label="Client secret"
          placeholder={
            setup.has_client_secret ? 'Configured. Enter a new secret to rotate it.' : undefined
          }
          error={
            typedSecret !== undefined &&
            needsSecret &&
            'A client secret is required when a client ID is set.'
          }
          readOnly={isSaving}
          value={typedSecret ?? ''}
          onChange={typeSecret}
        />
        <CallbackRow
          label="Redirect URI"
          value={api.microsoftCallbackOf(setup)}
          hint="Add this Redirect URI to your Entra app registration under Authentication → Web."
        />
        <FieldRow
          label="Directory (tenant) ID"
          help="Entra admin center → App registrations → your app → Overview"
          placeholder={SOME_TENANT}
          spellCheck={false}
          required
          error={
            !isTenant &&
            (typed.tenant !== undefined || tenant.trim() !== '') &&
            `Enter the Directory (tenant) ID, a GUID such as ${SOME_TENANT}. Values such as common, organizations or a domain name are not accepted.`
          }
          readOnly={isSaving}
          value={tenant}
          onChange={(next) => setTyped({ ...typed, tenant: next })}
        />
        <FieldRow
          label="Graph base URL (optional)"
          placeholder="Defaults to https://graph.microsoft.com/v1.0"
          spellCheck={false}
          readOnly={isSaving}
          value={graphBaseUrl}
          onChange={(next) => setTyped({ ...typed, graphBaseUrl: next })}
        />
        {(isReplaced || reconnecting.isForced) && (
          <ReconnectWarning reconnecting={reconnecting} isSaving={isSaving} />
        )}
        <footer className="settings-actions">
          <Button
            variant="ghost"
            disabled={!isManagedHere(setup) && 'Nothing is saved here.'}
            waiting={isSaving}
            onClick={onClear}
          >
            Clear configuration
          </Button>
          <SaveButton type="submit" isSaving={isSaving} isChanged={isChanged} problem={problem}>
            Save
          </SaveButton>
        </footer>
      </form>
    </SettingsGroup>
  )
}
