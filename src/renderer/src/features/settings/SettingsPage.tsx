/*
 * Shows the settings of the current session in a frame whose active section comes from the URL.
 * The outer component does nothing but key the inner one by session, so a change of connection
 * remounts the whole page and drops its component state. The inner one turns the location's search
 * into a section and hands that same section to the frame and to the panel, which therefore cannot
 * disagree.
 */
import { useLocation } from '@renderer/kit/router/Router'
import { SettingsFrame } from '@renderer/kit/settings/SettingsFrame'
import { useConnection } from '@renderer/services/session/connection'
import { sessionScopeKey } from '@renderer/services/session/scopeKeys'
import { SettingsPanel } from '@renderer/services/workspace/SettingsPanel'
import { useAppVersion } from '@renderer/services/workspace/useAppVersion'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import { SECTION_GROUPS, sectionAt } from './sections'

/** Nothing of one person's settings is ever shown to another. */
export function SettingsPage() {
  const connection = useConnection()
  // A new key makes React discard the old tree instead of updating it. Without a connection the
  // key is a constant, so the page stays mounted.
  return <Settings key={connection ? sessionScopeKey(connection.session) : ''} />
}

function Settings() {
  const { search } = useLocation()
  const { openSettings, closeSettings } = useSettingsNavigation()
  const version = useAppVersion()
  // Derived on each render and not kept in state, so the URL decides which section shows.
  const section = sectionAt(search)

  return (
    <SettingsFrame
      title="Settings"
      groups={SECTION_GROUPS}
      active={section}
      footer={`v${version}`}
      onChoose={openSettings}
      onClose={closeSettings}
    >
      <SettingsPanel section={section} />
    </SettingsFrame>
  )
}
