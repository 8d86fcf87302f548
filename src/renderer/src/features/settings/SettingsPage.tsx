import { Settings } from 'lucide-react'
import { ComingPage } from '@renderer/kit/pages/ComingPage'
import { useSettingsNavigation } from '@renderer/services/useSettingsNavigation'

export function SettingsPage() {
  const { closeSettings } = useSettingsNavigation()
  return (
    <ComingPage
      icon={Settings}
      title="Settings"
      promise="Your profile, how Loomwell looks and writes, and the accounts that you connect."
      onClose={closeSettings}
    />
  )
}
