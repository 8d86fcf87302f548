/*
 * Switches between the list of accounts and the invitations, and holds the state that must outlast
 * a switch. Only the chosen tab is mounted, and both report through the same tell, whose message
 * appears below the tabs.
 */
import { useState } from 'react'
import { CheckBox } from '@renderer/kit/controls/CheckBox'
import { Tabs } from '@renderer/kit/controls/Tabs'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { type Notice, SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import { Invitations } from '../invitations/Invitations'
import { Users } from './Users'

/**
 * The const assertion keeps the values as literals, from which the type of the tab state is
 * derived.
 */
const TABS = [
  { value: 'users', label: 'Users' },
  { value: 'invites', label: 'Invites' },
] as const

/** The people of a deployment without access management. */
export function UsersPanel() {
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('users')
  // Kept here because Users is unmounted on the other tab and would forget it.
  const [showsDeactivated, setShowsDeactivated] = useState(false)
  // Holds one message at a time; a new one replaces the last, and null clears it.
  const [notice, tell] = useState<Notice | null>(null)

  return (
    <SettingsGroup
      isFirst
      title="User Management"
      caption="Manage workspace accounts and invitations."
    >
      <Tabs
        label="User management tabs"
        items={TABS}
        value={tab}
        onChange={setTab}
        actions={
          tab === 'users' && (
            <CheckBox checked={showsDeactivated} onChange={setShowsDeactivated}>
              Show deactivated
            </CheckBox>
          )
        }
      >
        {tab === 'users' ? (
          <Users showsDeactivated={showsDeactivated} tell={tell} />
        ) : (
          <Invitations tell={tell} />
        )}
      </Tabs>
      <SettingsNotice notice={notice} />
    </SettingsGroup>
  )
}
