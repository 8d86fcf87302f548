/*
 * Writes the ways out of a step as lines of text. A review gives a line for each choice, an agent
 * with routing gives its settings, branches and fallbacks in that order, and other steps give a
 * single "Next" line.
 */
import {
  isAgentNode,
  isReviewNode,
  type WorkflowNode,
  type WorkflowNodeRoute,
} from '@renderer/services/loomwell/workflows/graph'

/**
 * A guard of 3 gives " (up to 3 iterations)"; 0, null and a missing one give nothing.
 */
const limit = (guard: number | null | undefined) => (guard ? ` (up to ${guard} iterations)` : '')

const leadsTo = ({ to, iteration_guard }: WorkflowNodeRoute) =>
  `→ ${to || 'No target'}${limit(iteration_guard)}`

function choiceLine(choice: WorkflowNodeRoute, place: number): string {
  const { label, value } = choice
  const name = label || value || `Choice ${place + 1}`
  // The value stands in brackets only beside a label: "Send it (send)", but plain "change" where
  // the value already is the name.
  return `${name}${label && value ? ` (${value})` : ''} ${leadsTo(choice)}`
}

function branchLine(branch: WorkflowNodeRoute, place: number): string {
  const { guidance, pattern } = branch
  const name = pattern || `Branch ${place + 1}`
  return `${name}${guidance ? ` — ${guidance}` : ''} ${leadsTo(branch)}`
}

/** Where a run can go from a step, and what decides it. */
export function workflowRouteLines(node: WorkflowNode): string[] {
  if (isReviewNode(node)) {
    return node.choices.length > 0
      ? node.choices.map(choiceLine)
      : ['No review choices configured.']
  }
  // A step that is neither review nor agent yields no fields here and ends at "No next node
  // configured".
  const { next, next_iteration_guard: guard, routing } = isAgentNode(node) ? node : {}
  if (!routing) return [`Next: ${next || 'No next node configured'}${limit(guard)}`]
  const { branches, correction_limit, otherwise, tag } = routing
  return [
    `Result tag: ${tag || 'Not configured'}`,
    `Correction limit: ${correction_limit ?? 'Not configured'}`,
    ...branches.map(branchLine),
    ...(otherwise ? [`Otherwise ${leadsTo(otherwise)}`] : []),
    // Here 0 means something: this way is closed.
    ...(next
      ? [`Fallback Next → ${next}${guard == null ? '' : ` (up to ${guard} iterations)`}`]
      : []),
  ]
}
