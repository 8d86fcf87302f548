import { ChevronLeft, FileText, RefreshCw } from 'lucide-react'
import { Button } from '@renderer/kit/controls/Button'
import { ErrorBanner } from '@renderer/kit/controls/ErrorBanner'
import { PanelHeader } from '@renderer/kit/controls/PanelHeader'
import { PanelTool } from '@renderer/kit/controls/PanelTool'
import { toast } from '@renderer/kit/toasts/toastStore'
import { KitSection } from './KitSection'

export function PanelsSection() {
  const close = { label: 'Close panel', tooltip: 'Close', onClick: () => toast.info('Closed') }
  return (
    <KitSection title="Panels">
      <div className="kit-columns">
        <PanelHeader title="Compose email" subtitle="Gmail" close={close} />
        <PanelHeader start={<FileText />} title="Launch plan" close={close}>
          <PanelTool label="Refresh">
            <RefreshCw />
          </PanelTool>
        </PanelHeader>
        <PanelHeader
          title="Everything that was said about packaging in the second reseller round"
          subtitle="Chat"
          close={close}
        >
          <Button variant="link">Open Run</Button>
          <PanelTool label="Refresh" disabled="Connect an account first.">
            <RefreshCw />
          </PanelTool>
        </PanelHeader>
        <PanelHeader
          start={
            <PanelTool label="Back">
              <ChevronLeft />
            </PanelTool>
          }
          title="Safety test"
        />
        <ErrorBanner message="The server has not answered.">
          <Button variant="link">Retry</Button>
        </ErrorBanner>
        <ErrorBanner message="This draft changed while you were editing. Reload it, and add what you have written since.">
          <Button>Reload</Button>
        </ErrorBanner>
      </div>
    </KitSection>
  )
}
