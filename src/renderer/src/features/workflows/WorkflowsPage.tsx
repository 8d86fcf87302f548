import { Workflow } from 'lucide-react'
import { ComingPage } from '@renderer/kit/pages/ComingPage'

export const WorkflowsPage = () => (
  <ComingPage
    icon={Workflow}
    title="Workflows"
    promise="Steps that agents and people take in turn, and how each run is going."
  />
)
