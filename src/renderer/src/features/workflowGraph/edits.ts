import type { JsonRecord } from '@shared/json/records'
import {
  isAgentNode,
  isReviewNode,
  type WorkflowGraph,
  type WorkflowNode,
  type WorkflowNodeRoute,
} from '@renderer/services/loomwell/workflows/graph'

/** Changes of a graph. Each returns a new one, or the same when there is nothing to change. */

export function updateWorkflowNode(
  graph: WorkflowGraph,
  nodeId: string,
  update: (node: WorkflowNode) => WorkflowNode,
): WorkflowGraph {
  if (nodeId === graph.trigger.id) return graph
  return { ...graph, nodes: graph.nodes.map((node) => (node.id === nodeId ? update(node) : node)) }
}

/** Has a person answer between an agent and the step that follows it. */
export function insertQuestionNode(graph: WorkflowGraph, agentId: string): WorkflowGraph {
  const place = graph.nodes.findIndex(({ id }) => id === agentId)
  const agent = graph.nodes[place]
  if (!isAgentNode(agent) || agent.routing || !agent.next) return graph
  const id = nextNodeId(graph, 'question')
  const question = {
    id,
    label: 'Ask question',
    type: 'human_review',
    question: '',
    response_mode: 'required',
    choices: [{ value: 'continue', label: 'Continue', to: agent.next }],
  }
  return { ...graph, nodes: graph.nodes.toSpliced(place, 1, { ...agent, next: id }, question) }
}

/** Removes a step, and with it every route that leads there. */
export function removeWorkflowNode(graph: WorkflowGraph, nodeId: string): WorkflowGraph {
  if (nodeId === graph.trigger.id) return graph
  const nodes = graph.nodes.filter(({ id }) => id !== nodeId)
  return { ...graph, nodes: nodes.map((node) => withoutRoutes(node, (to) => to === nodeId)) }
}

/** The step without the routes whose target is gone. The others keep their order. */
export function withoutRoutes(node: WorkflowNode, isGone: (to: string) => boolean): WorkflowNode {
  const leadsOn = ({ to }: WorkflowNodeRoute) => !to || !isGone(to)
  if (isReviewNode(node)) return { ...node, choices: node.choices.filter(leadsOn) }
  if (!isAgentNode(node)) return node
  const agent = { ...node }
  if (agent.next && isGone(agent.next)) delete agent.next
  if (agent.routing) {
    agent.routing = { ...agent.routing, branches: agent.routing.branches.filter(leadsOn) }
    const { otherwise } = agent.routing
    if (otherwise && !leadsOn(otherwise)) delete agent.routing.otherwise
  }
  return agent
}

/** Allows an agent nothing. */
export const emptyCapabilities = (): JsonRecord => ({
  loomwell: 'off',
  history: false,
  web_search: false,
  external_image_search: false,
  google: false,
  microsoft: false,
  pdf: false,
  notifications: false,
  schedules: false,
  analysis: false,
})

/** The first free id of the form "question_1". */
export function nextNodeId({ trigger, nodes }: WorkflowGraph, prefix: string): string {
  const taken = new Set([trigger.id, ...nodes.map(({ id }) => id)])
  let number = 1
  while (taken.has(`${prefix}_${number}`)) number += 1
  return `${prefix}_${number}`
}
