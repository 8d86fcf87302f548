import { ShieldCheck } from 'lucide-react'
import { ComingPage } from '@renderer/kit/pages/ComingPage'
import { useSettingsNavigation } from '@renderer/services/useSettingsNavigation'

export function AdministrationPage() {
  const { closeSettings } = useSettingsNavigation()
  return (
    <ComingPage
      icon={ShieldCheck}
      title="Administration"
      promise="Who may do what in this workspace, and which services it uses."
      onClose={closeSettings}
    />
  )
}
