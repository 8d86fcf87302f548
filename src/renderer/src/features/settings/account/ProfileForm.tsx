/*
 * Edits the name and time zone of the signed-in user; the email is only displayed. The values
 * shown are the stored account overlaid with whatever the shared form store holds, so an untouched
 * field follows the account. A save writes both fields, puts the answered account in place as the
 * current user and then drops the saved values from the store. Anything typed in the meantime
 * remains as an unsaved change.
 */
import { type FormEvent, useId, useMemo } from 'react'
import { useStore } from 'zustand'
import { useAuth } from '@renderer/features/signIn'
import { ComboBox } from '@renderer/kit/controls/ComboBox'
import type { SaveOptions } from '@renderer/kit/lib/createSaving'
import { SaveButton } from '@renderer/kit/settings/SaveButton'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { createProfileClient } from '@renderer/services/loomwell/auth'
import type { CurrentUser } from '@renderer/services/session/authRecords'
import type { Connection } from '@renderer/services/session/connection'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import {
  isProfileUnchanged,
  profileOf,
  serverZoneOf,
  useAccountForm,
  withoutSaved,
} from './accountForm'
import { useTimeZones } from './timeZones'

interface ProfileFormProps extends Pick<SaveOptions, 'tell'> {
  connection: Connection
  /**
   * Must be present: the values of untouched fields are read from it.
   */
  user: CurrentUser
}

export function ProfileForm({ connection: { transport }, user, tell }: ProfileFormProps) {
  const id = useId()
  const { setCurrentUser } = useAuth()
  const form = useAccountForm()
  // A typed value wins, even an empty one, since the fallback applies to undefined alone. Clearing
  // the name therefore shows an empty field and not the stored name again.
  const profile = profileOf(user, useStore(form))
  // Compares with the stored name, not the one made from the address. For an account without a
  // name whose address starts with "ann.lee", the field shows "Ann Lee" and the profile counts as
  // changed before anyone types.
  const isUnchanged = isProfileUnchanged(user, profile)
  const client = useMemo(() => createProfileClient(transport), [transport])
  const { save, isSaving } = useDeploymentSaving('Account', { done: 'Account updated.', tell })
  // The chosen zone is passed so that it gets an option even if the platform does not list it.
  // With no zone of their own and "UTC" in effect, the person sees "Server timezone (UTC)"; if
  // their own zone is the one in effect, the server's is unknown and the label names none.
  const zones = useTimeZones(profile.timezone, serverZoneOf(user))

  // Works on the `profile` of the submitting render. Typing during the save causes new renders,
  // but this call keeps the values it sent and can compare against them afterwards.
  async function submit(event: FormEvent) {
    event.preventDefault()
    const { fullName, timezone } = profile
    // Updating the current user is part of the write, so the new account is in place before the
    // typed values are dropped. The other way round, the fields would fall back to the old account
    // for a moment.
    const write = async () =>
      setCurrentUser(
        await client.authUpdateCurrentUser({
          fullName: fullName.trim() || undefined,
          timezone: timezone || undefined,
        }),
      )
    // The updater gets the store as it is now, not as it was rendered. If "Ann" was sent and the
    // field has since become "Anna", the two differ and "Anna" stays. The comparison uses the
    // untrimmed text, so " Ann " is recognised as saved although "Ann" was sent. Typed passwords
    // are carried over, which matters because `true` replaces the whole state.
    if (await save(write)) form.setState((typed) => withoutSaved(typed, profile), true)
  }

  return (
    <SettingsGroup
      isFirst
      title="User information"
      caption="Update the display name shown in Loomwell. Your email is used for sign-in and cannot be changed here."
    >
      <form onSubmit={(event) => void submit(event)}>
        <SettingRow label="Name" htmlFor={`${id}-name`} hasField>
          <input
            id={`${id}-name`}
            className="text-input text-input--md"
            autoComplete="name"
            maxLength={255}
            value={profile.fullName}
            onChange={({ target }) => form.setState({ fullName: target.value })}
          />
        </SettingRow>
        <SettingRow label="Email" htmlFor={`${id}-email`} hasField>
          <output id={`${id}-email`} className="setting-row-value" aria-live="off">
            {user.email}
          </output>
        </SettingRow>
        <SettingRow label="Timezone" htmlFor={`${id}-timezone`} hasField>
          <ComboBox
            id={`${id}-timezone`}
            placeholder="Search timezones…"
            emptyLabel="No timezone matches"
            value={profile.timezone}
            options={zones}
            onChange={(timezone) => form.setState({ timezone })}
          />
        </SettingRow>
        <footer className="settings-actions">
          <SaveButton type="submit" isSaving={isSaving} isChanged={!isUnchanged}>
            Save Account
          </SaveButton>
        </footer>
      </form>
    </SettingsGroup>
  )
}
