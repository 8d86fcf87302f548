import { Workflow } from 'lucide-react'
import { Link } from '@renderer/kit/router/Router'
import './outputs.css'

interface WorkflowResultOriginCardProps {
  title: string
  workflowId?: string
  runId?: string
  versionNumber?: unknown
}

/** Stands in the place of a question that nobody typed: a workflow has brought its result. */
export function WorkflowResultOriginCard({
  title,
  workflowId,
  runId,
  versionNumber,
}: WorkflowResultOriginCardProps) {
  return (
    <section className="message-output" aria-label="Workflow result source">
      <Workflow />
      <b>{`Workflow: ${title}`}</b>
      {typeof versionNumber === 'number' && versionNumber > 0 && (
        <small>{`Saved version ${versionNumber}`}</small>
      )}
      {workflowId && runId && (
        <Link to={`/workflows/${encodeURIComponent(workflowId)}/runs/${encodeURIComponent(runId)}`}>
          Open Workflow Run
        </Link>
      )}
    </section>
  )
}
