/*
 * Puts the profile form and the password form above one shared notice. Both forms report through
 * the same `tell`, so the newest message replaces the one before it, whichever form sent it.
 */
import { useState } from 'react'
import { type Notice, SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import { useConnection } from '@renderer/services/session/connection'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import { PasswordForm } from './PasswordForm'
import { ProfileForm } from './ProfileForm'

export function AccountPanel() {
  const connection = useConnection()
  const user = useCurrentUser()
  const [notice, tell] = useState<Notice | null>(null)
  // Stands after all hooks, whose order must not change between renders. Below it both values are
  // non-null, as the forms require.
  if (!connection || !user) return null
  return (
    <>
      <ProfileForm connection={connection} user={user} tell={tell} />
      <PasswordForm connection={connection} tell={tell} />
      <SettingsNotice notice={notice} />
    </>
  )
}
