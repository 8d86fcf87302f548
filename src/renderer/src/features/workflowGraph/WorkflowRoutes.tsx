/*
 * Lists a node's routes as lines of text, either alone or in a form section that adds a heading
 * and a hint on how to change them.
 */
import { isReviewNode, type WorkflowNode } from '@renderer/services/loomwell/workflows/graph'
import { askAnAgent } from './issues'
import { workflowRouteLines } from './routes'
import './WorkflowRoutes.css'

/**
 * The position serves as the key, so two lines with the same words don't clash.
 */
export const WorkflowRoutes = ({ node }: { node: WorkflowNode }) => (
  <ul className="workflow-routes">
    {workflowRouteLines(node).map((line, place) => (
      <li key={place}>{line}</li>
    ))}
  </ul>
)

interface WorkflowRoutingDetailsProps {
  node: WorkflowNode
  /**
   * Only passed on to `askAnAgent`, which words the start of the hint.
   */
  hasBuilder: boolean
}

/** The same in a form, where routes cannot be edited. */
export const WorkflowRoutingDetails = ({ node, hasBuilder }: WorkflowRoutingDetailsProps) => (
  <section className="workflow-routing" aria-label="Workflow routing">
    <h4>{isReviewNode(node) ? 'Review choices' : 'Routing'}</h4>
    <WorkflowRoutes node={node} />
    <p>{askAnAgent(hasBuilder)} to change routing.</p>
  </section>
)
