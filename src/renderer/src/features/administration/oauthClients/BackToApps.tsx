import { ChevronLeft } from 'lucide-react'
import { Button } from '@renderer/kit/controls/Button'
import { useSettingsNavigation } from '@renderer/services/useSettingsNavigation'

/** The clients have no entry in the sidebar: people come here from the Workspace Apps. */
export function BackToApps() {
  const { openAdministration } = useSettingsNavigation()
  return (
    <Button variant="link" onClick={() => openAdministration('workspace-apps')}>
      <ChevronLeft />
      Back
    </Button>
  )
}
