/*
 * Keeps the current notice for `Invitations`, which reports through `tell`, and shows it below the
 * list in the same group.
 */
import { useState } from 'react'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { type Notice, SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import { Invitations } from './Invitations'

export function InvitationsPanel() {
  const [notice, tell] = useState<Notice | null>(null)
  return (
    <SettingsGroup isFirst title="Invitations" caption="Invite people to this Deployment.">
      <Invitations tell={tell} />
      <SettingsNotice notice={notice} />
    </SettingsGroup>
  )
}
