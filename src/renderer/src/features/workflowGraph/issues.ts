import { isAgentNode, type WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import type { WorkflowIssue } from '@renderer/services/loomwell/workflows/workflow'
import { workflowNodeTitle } from './titles'

/** An issue as people read it, and the step that it is about. */
export interface ShownIssue extends WorkflowIssue {
  text: string
  /** The trigger or a node; null when it concerns none, or one that is not there. */
  nodeId: string | null
}

/** Workflows that are kept in files have no Builder: agents change them by way of a chat. */
export const askAnAgent = (hasBuilder: boolean): string =>
  hasBuilder ? 'Ask the Builder' : 'Use “Ask in Chat”'

const SPACE_IS_LOST = (ask: string) =>
  `has a Space selection that is no longer valid. ${ask} to select Spaces you can access.`
/** What the deployment says of Spaces is worded here, after the title of the step. */
const SPACE_TEXTS: Record<string, (ask: string) => string> = {
  space_scope_required: (ask) =>
    `needs access to at least one Space. ${ask} to select the Spaces it can use, or turn off Loomwell access for this step.`,
  space_scope_invalid: SPACE_IS_LOST,
  space_unavailable: SPACE_IS_LOST,
}

/**
 * Issues count the steps of the graph that they were reported for, so that one has to be given. What they
 * say stays right while somebody edits another.
 */
export const shownIssues = (
  graph: WorkflowGraph | null | undefined,
  issues: readonly WorkflowIssue[],
  hasBuilder = true,
): ShownIssue[] => issues.map((issue) => shownIssue(graph, issue, askAnAgent(hasBuilder)))

function shownIssue(
  graph: WorkflowGraph | null | undefined,
  issue: WorkflowIssue,
  ask: string,
): ShownIssue {
  const { code, message, path } = issue
  const isTrigger = path.startsWith('trigger')
  const place = /^nodes\[(\d+)\]/.exec(path)?.[1]
  const node = isTrigger || !place ? undefined : graph?.nodes[Number(place)]
  const title = node && workflowNodeTitle(node)
  const aboutSpaces = SPACE_TEXTS[code]?.(ask)
  const text = aboutSpaces ? `${title ?? 'This step'} ${aboutSpaces}` : message
  return {
    ...issue,
    text: title && !aboutSpaces ? `${title}: ${text}` : text,
    nodeId: (isTrigger ? graph?.trigger.id : node?.id) ?? null,
  }
}

/** These change with every click on the form, which is why the form finds them itself. */
export const EMAIL_ISSUES: ReadonlySet<string> = new Set([
  'email_provider_required',
  'email_account_required',
  'email_account_changed',
])

/** A step that sends e-mail from an account that nobody has chosen yet. Older ones name none and use Gmail. */
export function workflowEmailIssue(graph: WorkflowGraph): WorkflowIssue | null {
  const place = graph.nodes.findIndex((node) => {
    const { send_email, email_provider } = (isAgentNode(node) && node.agent.capabilities) || {}
    return send_email === true && email_provider === null
  })
  if (place < 0) return null
  return {
    code: 'email_provider_required',
    path: `nodes[${place}].agent.capabilities.email_provider`,
    message: 'Choose Gmail or Outlook before saving Workflow email access.',
  }
}
