import { createStore } from 'zustand/vanilla'
import { onePerPage } from '@renderer/kit/settings/onePerPage'
import type { CurrentUser } from '@renderer/services/session/authRecords'

/** What somebody has typed and not saved. Whatever they left alone follows the stored account. */
export interface AccountForm {
  fullName?: string
  /** Empty for the time zone of the server. */
  timezone?: string
  currentPassword: string
  newPassword: string
}

export const NO_PASSWORDS = { currentPassword: '', newPassword: '' }

/** It is still there when they come back from another section. */
export const useAccountForm = onePerPage(() => createStore<AccountForm>()(() => NO_PASSWORDS))

/** The name of an account, or one made of its address. */
function profileNameOf({ email, full_name }: CurrentUser): string {
  const name = full_name?.trim()
  if (name) return name
  const [words = ''] = email.split('@', 1)
  return words
    .trim()
    .split(/[._-]+/)
    .filter(Boolean)
    .map((word) => word.replace(/^./u, (first) => first.toUpperCase()))
    .join(' ')
}

export interface Profile {
  fullName: string
  timezone: string
}

export const profileOf = (user: CurrentUser, typed: Partial<Profile>): Profile => ({
  fullName: typed.fullName ?? profileNameOf(user),
  timezone: typed.timezone ?? user.timezone ?? '',
})

export const isProfileUnchanged = (user: CurrentUser, { fullName, timezone }: Profile): boolean =>
  fullName.trim() === (user.full_name ?? '').trim() && timezone === (user.timezone ?? '')

/** The zone that holds for a person is that of the server only while they have none of their own. */
export const serverZoneOf = ({ timezone, effective_timezone }: CurrentUser): string | null =>
  timezone && timezone === effective_timezone ? null : effective_timezone

/** What was typed while the profile was being saved stays typed. */
export const withoutSaved = (form: AccountForm, saved: Profile): AccountForm => ({
  ...form,
  fullName: form.fullName === saved.fullName ? undefined : form.fullName,
  timezone: form.timezone === saved.timezone ? undefined : form.timezone,
})
