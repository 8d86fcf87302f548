/*
 * Flattens a workflow graph into a list of connections, the trigger's first and then those of each
 * node in turn. Nodes that are neither agents nor reviews add none, though others may lead to
 * them.
 */
import {
  isAgentNode,
  isReviewNode,
  type WorkflowGraph,
  type WorkflowNode,
} from '@renderer/services/loomwell/workflows/graph'

/** A way from one step to another. */
export interface WorkflowConnection {
  id: string
  source: string
  target: string
  /** What chooses it. */
  label?: string
}

/** Every route of a graph, in the order of its nodes. One that leads nowhere is no route. */
export function workflowGraphConnections({ trigger, nodes }: WorkflowGraph): WorkflowConnection[] {
  // The trigger names no target itself: it leads to whichever node stands first, and to nothing in
  // an empty graph.
  const [entry] = nodes
  const start = entry && {
    id: `trigger-entry:${trigger.id}:${entry.id}`,
    source: trigger.id,
    target: entry.id,
  }
  return [...(start ? [start] : []), ...nodes.flatMap(connectionsFrom)]
}

function connectionsFrom(node: WorkflowNode): WorkflowConnection[] {
  const connections: WorkflowConnection[] = []
  const add = (id: string, target: string | null | undefined, label?: string) => {
    if (target) connections.push({ id, source: node.id, target, label })
  }
  if (isAgentNode(node)) {
    add(`next:${node.id}`, node.next)
    // The position is part of the id, since two branches may share a target. It counts branches
    // without a target too, so the second stays 1 and "Branch 2" when the first leads nowhere.
    node.routing?.branches.forEach(({ to, pattern }, place) =>
      add(`branch:${node.id}:${place}`, to, pattern?.trim() || `Branch ${place + 1}`),
    )
    add(`otherwise:${node.id}`, node.routing?.otherwise?.to, 'otherwise')
  } else if (isReviewNode(node)) {
    node.choices.forEach(({ to, label, value }, place) =>
      add(
        `choice:${node.id}:${place}`,
        to,
        label?.trim() || value?.trim() || `Choice ${place + 1}`,
      ),
    )
  }
  return connections
}
