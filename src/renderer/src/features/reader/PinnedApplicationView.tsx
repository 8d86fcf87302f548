import { LayoutDashboard } from 'lucide-react'
import type { PinnedApplication } from '@renderer/features/documents'
import { ComingPage } from '@renderer/kit/pages/ComingPage'

interface PinnedApplicationViewProps {
  application: PinnedApplication
  onClose(): void
}

/** A document that the person keeps on the rail, as a page of its own. */
export const PinnedApplicationView = ({ application, onClose }: PinnedApplicationViewProps) => (
  <ComingPage
    icon={LayoutDashboard}
    title={application.title}
    promise="A document that you keep at hand, as a page of its own."
    onClose={onClose}
  />
)
