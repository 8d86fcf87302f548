/*
 * Changes the password of the signed-in account. What is typed lives in the shared account form
 * store and not in this component, so it outlasts an unmount; a submit sends both passwords
 * through the saving hook, which reports by `tell`. Once the save succeeds the passwords are
 * blanked, while a failure leaves them in place for another try. The fields are read-only during a
 * save, so nothing typed can be lost to that blanking.
 */
import { KeyRound } from 'lucide-react'
import { type FormEvent, useId, useMemo } from 'react'
import { useStore } from 'zustand'
import type { SaveOptions } from '@renderer/kit/lib/createSaving'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { createProfileClient } from '@renderer/services/loomwell/auth'
import { formatLoomwellError, isOutcomeUnknown } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import { NO_PASSWORDS, useAccountForm } from './accountForm'

/**
 * Counted by `length`, in UTF-16 units, so one emoji may count as two. The help text and the
 * button's problem spell out 12 themselves and have to change with it.
 */
const SHORTEST = 12
/**
 * Limits both inputs through `maxLength`; the browser stops typing there and no message is shown.
 */
const LONGEST = 256

/** Whoever tries again would be told that their current password is wrong. */
const wordFailure = (cause: unknown) =>
  isOutcomeUnknown(cause)
    ? 'The server has not answered. The new password may hold already: try it if the old one is refused.'
    : formatLoomwellError(cause)

/**
 * `tell` comes from the panel above, which renders the notice; this form shows no result of its
 * own.
 */
interface PasswordFormProps extends Pick<SaveOptions, 'tell'> {
  connection: Connection
}

export function PasswordForm({ connection: { transport }, tell }: PasswordFormProps) {
  const id = useId()
  const form = useAccountForm()
  // Subscribes to the whole store, so typing in the profile form renders this one again too.
  const { currentPassword, newPassword } = useStore(form)
  // Eleven characters give true and the button names the problem; twelve give false. The mix of
  // character kinds that the help text asks for is not checked here.
  const isTooShort = newPassword.length < SHORTEST
  // Keeps one client for as long as the transport is the same, not a new one for every keystroke.
  const client = useMemo(() => createProfileClient(transport), [transport])
  const { save, isSaving } = useDeploymentSaving('Password', {
    done: 'Password updated.',
    failure: wordFailure,
    secrets: [currentPassword, newPassword],
    tell,
  })

  // Sends the passwords of the render in which the form was submitted. The current one may be
  // empty, for accounts that have no password yet.
  async function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    // `setState` merges, so this blanks the two passwords and leaves an unsaved name or time zone
    // in the same store alone.
    if (await save(() => client.authChangePassword(currentPassword, newPassword)))
      form.setState(NO_PASSWORDS)
  }

  return (
    <SettingsGroup
      title="Change password"
      caption="Enter your current password and a new password. Accounts without a password yet can leave the current password blank."
    >
      <form onSubmit={(event) => void submit(event)}>
        <SettingRow label="Current password" htmlFor={`${id}-current`} hasField>
          <input
            id={`${id}-current`}
            className="text-input text-input--md"
            type="password"
            autoComplete="current-password"
            maxLength={LONGEST}
            readOnly={isSaving}
            value={currentPassword}
            onChange={({ target }) => form.setState({ currentPassword: target.value })}
          />
        </SettingRow>
        <SettingRow
          label="New password"
          htmlFor={`${id}-new`}
          help={
            <span id={`${id}-rule`}>
              At least 12 characters, mixing lowercase, uppercase, numbers, and symbols.
            </span>
          }
          hasField
        >
          <input
            id={`${id}-new`}
            className="text-input text-input--md"
            type="password"
            autoComplete="new-password"
            aria-describedby={`${id}-rule`}
            required
            minLength={SHORTEST}
            maxLength={LONGEST}
            readOnly={isSaving}
            value={newPassword}
            onChange={({ target }) => form.setState({ newPassword: target.value })}
          />
        </SettingRow>
        <footer className="settings-actions">
          <SaveButton
            type="submit"
            isSaving={isSaving}
            problem={isTooShort && 'Enter a new password of at least 12 characters.'}
          >
            {!isSaving && <KeyRound />}
            Update Password
          </SaveButton>
        </footer>
      </form>
    </SettingsGroup>
  )
}
