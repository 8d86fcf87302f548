import { BookOpen } from 'lucide-react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { ComingPage } from '@renderer/kit/pages/ComingPage'

export const BlueprintLibrary = ({ onClose }: { onClose(): void }) => (
  <AppModal ariaLabel="Blueprints" onClose={onClose} closeOnBackdrop>
    <ComingPage
      icon={BookOpen}
      title="Blueprints"
      promise="Ready-made skills to look through and to install into a space."
    />
  </AppModal>
)
