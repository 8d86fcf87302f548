import { BackButton } from '@renderer/kit/controls/BackButton'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'

/** The clients have no entry in the sidebar: people come here from the Workspace Apps. */
export function BackToApps() {
  const { openAdministration } = useSettingsNavigation()
  return <BackButton onClick={() => openAdministration('workspace-apps')}>Back</BackButton>
}
