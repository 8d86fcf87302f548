/*
 * Edits the deployment's Google OAuth client ID and secret and saves them. The ID being typed is
 * held by the parent, while the secret lives only in this component's state and goes when the form
 * unmounts. On each render the typed values are laid over the stored setup to work out what has
 * changed and what still blocks saving. Submitting reads the setup afresh, sends the change
 * through the reconnect check and puts the answer into the shared resource; onSaved then lets the
 * parent close the form.
 */
import { type FormEvent, type Ref, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import { FieldRow } from '@renderer/kit/settings/FieldRow'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SecretRow } from '@renderer/kit/settings/SecretRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { createOAuthSetupClient } from '@renderer/services/loomwell/oauthSetup/oauthSetupClient'
import { useListSaving } from '@renderer/services/saving/useListSaving'
import { useClient } from '../useClient'
import type { GoogleClientProps } from './clientProps'
import { GoogleCallbackRow } from './GoogleCallbackRow'
import { ReconnectWarning, useReconnecting } from './reconnecting'
import { SourceBadge } from './SourceBadge'

/**
 * Shown beside the checkbox, and also used as the start of the failure message when the deployment
 * answers with a conflict, so it has to read well in both places.
 */
const RECONNECT_WARNING =
  'Changing the Google client requires every user to reconnect Google — mail sync, calendar sync, and Google sign-in will fail until each reconnects.'

export interface GoogleFields {
  clientId: string
}

interface GoogleClientFormProps extends GoogleClientProps {
  /** What was not typed follows the stored setup. */
  typed: Partial<GoogleFields>
  setTyped(typed: Partial<GoogleFields>): void
  /** Somebody has just asked for the form. */
  autoFocus: boolean
  firstField: Ref<HTMLInputElement>
  /**
   * A function rather than an element, because the control that opened the form may have been
   * unmounted and replaced by the time focus goes back.
   */
  findOpener(): HTMLElement | null
  onSaved(): void
  onClear(): void
}

export function GoogleClientForm(props: GoogleClientFormProps) {
  const { setup, stored, tell, typed, setTyped, firstField, findOpener, onSaved, onClear } = props
  const api = useClient(createOAuthSetupClient)
  const { save, isSaving } = useListSaving('Google OAuth', stored, { tell })
  const reconnecting = useReconnecting(RECONNECT_WARNING)
  const [typedSecret, setTypedSecret] = useState<string>()
  useFocusReturn(findOpener)

  const storedId = setup.client_id ?? ''
  const clientId = (typed.clientId ?? storedId).trim()
  const secret = typedSecret?.trim() ?? ''
  // With " abc " typed over an empty setup, clientId is "abc" and this is true, so problem asks
  // for the secret. Once a secret is typed, problem becomes false and saving is possible.
  const needsSecret = clientId !== '' && !setup.has_client_secret && !secret
  // The typed side is trimmed, so a space added after a stored "abc" does not count as another
  // client.
  const isReplaced = clientId !== storedId
  const isChanged = isReplaced || secret !== ''
  const problem = clientId
    ? needsSecret && 'A new client needs its secret.'
    : 'Enter the client ID first.'

  // Typing a secret also pins the stored ID as if it had been typed. The spread of typed comes
  // last, so an ID that the person really typed wins over the stored one.
  function typeSecret(next: string) {
    setTypedSecret(next)
    // It belongs to the client on screen, whatever a colleague stores meanwhile.
    if (storedId) setTyped({ clientId: storedId, ...typed })
  }

  async function submit(event: FormEvent) {
    event.preventDefault()
    // Pressing Enter in a field can submit the form too, so the conditions are checked here as
    // well as given to the button.
    if (!isChanged || problem) return
    const write = async () => {
      const now = await api.getGoogleOAuthSetup()
      // An untyped ID is taken from the setup just read, not from the one on screen. A blank
      // secret is left out altogether instead of being sent as an empty string.
      const change = {
        client_id: typed.clientId?.trim() ?? now.client_id ?? '',
        ...(secret && { client_secret: secret }),
        acknowledge_reconnect: reconnecting.isAcknowledged,
      }
      stored.replace(await reconnecting.send(() => api.saveGoogleOAuthSetup(change, now)))
    }
    const done = 'Google OAuth setup saved.'
    // After a failure the form stays open with its typed values, so the person can tick the box or
    // correct a field and save again.
    if (await save(write, { done, failure: reconnecting.wordFailure, secrets: [secret] })) onSaved()
  }

  return (
    <SettingsGroup title="OAuth client" status={<SourceBadge {...setup} />}>
      <form onSubmit={(event) => void submit(event)}>
        <FieldRow
          ref={firstField}
          autoFocus={props.autoFocus}
          label="Client ID"
          placeholder="Not configured"
          spellCheck={false}
          error={typed.clientId !== undefined && !clientId && 'A client ID is required.'}
          readOnly={isSaving}
          value={typed.clientId ?? storedId}
          onChange={(next) => setTyped({ clientId: next })}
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
        <GoogleCallbackRow setup={setup} />
        {((setup.configured && isReplaced) || reconnecting.isForced) && (
          <ReconnectWarning reconnecting={reconnecting} isSaving={isSaving} />
        )}
        <footer className="settings-actions">
          {setup.configured && (
            <Button variant="ghost" waiting={isSaving} onClick={onClear}>
              Clear
            </Button>
          )}
          <SaveButton type="submit" isSaving={isSaving} isChanged={isChanged} problem={problem}>
            Save
          </SaveButton>
        </footer>
      </form>
    </SettingsGroup>
  )
}
