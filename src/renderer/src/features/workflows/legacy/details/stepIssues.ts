import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import type { WorkflowIssue } from '@renderer/services/loomwell/workflows/workflow'

/** Whether a path leads to something or into it: "nodes[1].agent" is in "nodes[1]", and "nodes[10]" is not. */
const isWithin = (path: string, place: string, deeper: readonly string[]) =>
  path === place || deeper.some((separator) => path.startsWith(place + separator))

/** The issues of the trigger or of one step, whether they name it by its id or by its place. */
export function stepIssues(
  issues: readonly WorkflowIssue[],
  { nodes, trigger }: WorkflowGraph,
  stepId: string,
): WorkflowIssue[] {
  if (stepId === trigger.id)
    return issues.filter(({ path }) => path === trigger.id || path.startsWith('trigger.'))
  const index = nodes.findIndex(({ id }) => id === stepId)
  return issues.filter(
    ({ path }) =>
      isWithin(path, stepId, ['.', '[']) ||
      (index >= 0 && isWithin(path, `nodes[${index}]`, ['.'])),
  )
}
