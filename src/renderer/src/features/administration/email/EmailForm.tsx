/*
 * Lets an administrator edit the sender name, the from address and the sending key, and send a
 * test email. Typed values lie over the stored setup, so an untouched field shows what the parent
 * passes in. Saving reads the setup afresh, lays the typed fields over it, writes the result and
 * hands the answer to `onSaved`; after a success the typed values are dropped. Verifying works on
 * what is stored, hands the new setup back too, and counts as failed unless its status is 'valid'.
 */
import { type FormEvent, useId, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SecretRow } from '@renderer/kit/settings/SecretRow'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import type { Notice } from '@renderer/kit/settings/SettingsNotice'
import { createAdminApi } from '@renderer/services/loomwell/admin/adminApi'
import type { EmailProvider } from '@renderer/services/loomwell/admin/adminRecords'
import {
  useDeploymentSaving,
  wordDeploymentFailure,
} from '@renderer/services/saving/useDeploymentSaving'
import { typedFields } from '../typedFields'
import { useClient } from '../useClient'

const KEYS_PAGE = 'https://resend.com/api-keys'

class UnverifiedError extends Error {
  override readonly message = 'Test email did not verify the provider.'
}
/**
 * An UnverifiedError brings its own words; the deployment did answer then, so the general wording
 * for failed requests would mislead.
 */
const wordFailure = (cause: unknown) =>
  cause instanceof UnverifiedError ? cause.message : wordDeploymentFailure(cause)

/**
 * A missing name or address becomes empty text, so the inputs stay controlled and `isChanged`
 * compares strings with strings.
 */
const fieldsOf = ({ sender_name, from_address }: EmailProvider) => ({
  senderName: sender_name ?? '',
  fromAddress: from_address ?? '',
})
const useTypedFields = typedFields<ReturnType<typeof fieldsOf>>()

interface EmailFormProps {
  setup: EmailProvider
  tell(notice: Notice | null): void
  onSaved(setup: EmailProvider): void
  /** The deployment may know more about why. */
  onFailed(): void
}

export function EmailForm({ setup, tell, onSaved, onFailed }: EmailFormProps) {
  const id = useId()
  const api = useClient(createAdminApi)
  /** What was not typed follows the stored setup. */
  const [typed, setTyped] = useTypedFields()
  // Kept apart from the typed fields because the setup tells only whether a key exists, not what
  // it is. There is nothing to compare with, so any non-blank text counts as a change.
  const [apiKey, setApiKey] = useState('')
  const { save, isSaving } = useDeploymentSaving('Email Provider', { tell })

  const stored = fieldsOf(setup)
  // Typed fields win, even when emptied. With 'Ops' stored and { senderName: '' } typed, the name
  // shows blank while the address still comes from the setup.
  const { senderName, fromAddress } = { ...stored, ...typed }
  const isChanged =
    senderName.trim() !== stored.senderName ||
    fromAddress.trim() !== stored.fromAddress ||
    apiKey.trim() !== ''
  // A stored key may be kept, except where `enabled` is undefined: such a deployment wants the key
  // with each save. has_api_key true and enabled false gives false here, as false is not
  // undefined.
  const needsKey = !setup.has_api_key || setup.enabled === undefined
  const isComplete = Boolean(
    senderName.trim() && fromAddress.trim() && (!needsKey || apiKey.trim()),
  )

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (!isComplete) return
    const write = async () => {
      // A colleague may have changed the other field since it was read.
      const wanted = { ...fieldsOf(await api.getEmailProvider()), ...typed }
      const change = {
        provider: 'resend',
        senderName: wanted.senderName.trim(),
        fromAddress: wanted.fromAddress.trim(),
        apiKey: apiKey.trim(),
      }
      // The parent gets the answer before the typed fields are cleared below, so they fall back to
      // the new setup and not to the old one.
      onSaved(await api.saveEmailProvider(change))
    }
    const done = 'Email Provider configuration saved. Send a test email before enabling delivery.'
    if (!(await save(write, { done, secrets: [apiKey] }))) return
    // Reached after a success only; a failed save leaves the input in place for another try. The
    // fields are read-only while saving, so nothing typed meanwhile is lost.
    setTyped({})
    setApiKey('')
  }

  async function verify() {
    const write = async () => {
      const verified = await api.verifyEmailProvider()
      // Handed on before the status is checked, so the panel shows the outcome of a failed
      // verification as well.
      onSaved(verified)
      if (verified.status !== 'valid') throw new UnverifiedError()
    }
    const done = 'Test email sent. Email Provider is verified.'
    if (!(await save(write, { done, failure: wordFailure }))) onFailed()
  }

  // The test button is barred while there are unsaved changes: `verify` sends no form values, so
  // it would test the stored configuration and not the one on screen.
  return (
    <SettingsGroup title="Configuration">
      <form onSubmit={(event) => void submit(event)}>
        <SettingRow label="Sender name" htmlFor={`${id}-name`} hasField>
          <input
            id={`${id}-name`}
            className="text-input text-input--md"
            readOnly={isSaving}
            value={senderName}
            onChange={({ target }) => setTyped({ ...typed, senderName: target.value })}
          />
        </SettingRow>
        <SettingRow label="From address" htmlFor={`${id}-from`} hasField>
          <input
            id={`${id}-from`}
            className="text-input text-input--md"
            type="email"
            readOnly={isSaving}
            value={fromAddress}
            onChange={({ target }) => setTyped({ ...typed, fromAddress: target.value })}
          />
        </SettingRow>
        <SecretRow
          label="Resend API key"
          help={
            <>
              The key is used only to send through Resend and is never shown after saving. Need a
              Resend sending key?{' '}
              <a href={KEYS_PAGE} target="_blank" rel="noreferrer">
                Open Resend API keys
              </a>
              .
            </>
          }
          placeholder={
            needsKey ? 'Paste a sending-access key' : 'Stored securely. Enter a key to rotate it.'
          }
          readOnly={isSaving}
          value={apiKey}
          onChange={setApiKey}
        />
        <footer className="settings-actions">
          <Button
            disabled={(isChanged || !setup.configured) && 'Save the configuration first.'}
            waiting={isSaving}
            onClick={() => void verify()}
          >
            Send test email
          </Button>
          <SaveButton
            type="submit"
            isSaving={isSaving}
            isChanged={isChanged}
            problem={!isComplete && 'Fill in all of the fields first.'}
          >
            Save configuration
          </SaveButton>
        </footer>
      </form>
    </SettingsGroup>
  )
}
