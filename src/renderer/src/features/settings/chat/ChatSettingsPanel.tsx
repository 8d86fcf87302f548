/*
 * Offers two switches for the chat that are stored in different ways. Suggested follow-ups belong
 * to the account: the change goes to the server, and the answered account becomes the current
 * user, from which the switch reads its position. Showing thinking goes through a store of the
 * chat feature, without a request from here. The notice therefore only ever speaks of the
 * follow-ups.
 */
import { useState } from 'react'
import { useStore } from 'zustand'
import { thinkingVisibility, toggleThinking } from '@renderer/features/chat'
import { useAuth } from '@renderer/features/signIn'
import { SlideToggle } from '@renderer/kit/controls/SlideToggle'
import { SavedToggle } from '@renderer/kit/settings/SavedToggle'
import { SettingRow } from '@renderer/kit/settings/SettingRow'
import { SettingsGroup } from '@renderer/kit/settings/SettingsGroup'
import { type Notice, SettingsNotice } from '@renderer/kit/settings/SettingsNotice'
import { createProfileClient } from '@renderer/services/loomwell/auth'
import { useConnection } from '@renderer/services/session/connection'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import { useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'

export function ChatSettingsPanel() {
  const connection = useConnection()
  const { setCurrentUser } = useAuth()
  const [notice, tell] = useState<Notice | null>(null)
  const { save } = useDeploymentSaving('Suggested follow-ups', { done: '', tell })

  // Returns the promise of the save, so the toggle that calls it can wait for the end.
  const showSuggestions = (isOn: boolean) =>
    save(async () => {
      // The panel also renders without a connection, so the check belongs here, at the time of the
      // write.
      if (!connection) return
      // Made per change and not memoised, because there may be no transport while rendering.
      const client = createProfileClient(connection.transport)
      // The switch has no state of its own here. Its position changes through this update, and it
      // counts as on while there is no user or no stored value.
      setCurrentUser(await client.authSetChatSuggestionsEnabled(isOn))
    })

  return (
    <SettingsGroup
      isFirst
      title="Chat behavior"
      caption="Choose how replies are displayed while you chat."
    >
      <SettingRow
        label="Suggested follow-ups"
        help="Show suggested follow-up questions below ordinary chat replies."
      >
        <SavedToggle
          label="Suggested follow-ups"
          checked={useCurrentUser()?.chat_suggestions_enabled ?? true}
          onSave={showSuggestions}
        />
      </SettingRow>
      <SettingRow
        label="Show thinking"
        help="Show thinking by default. You can still toggle it with /thinking."
      >
        <SlideToggle
          label="Show thinking"
          checked={useStore(thinkingVisibility)}
          onChange={toggleThinking}
        />
      </SettingRow>
      <SettingsNotice notice={notice} />
    </SettingsGroup>
  )
}
