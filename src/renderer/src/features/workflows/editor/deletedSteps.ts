import { removeWorkflowNode } from '@renderer/features/workflowGraph'
import type { WorkflowGraph, WorkflowNode } from '@renderer/services/loomwell/workflows/graph'
import type { LocalDraft } from './localDraft'
import { mergeGraphs } from './mergeGraphs'

/** The steps that a person has deleted and not saved yet. */
export const deletedSteps = ({ base, graph }: LocalDraft): WorkflowNode[] =>
  base.nodes.filter(({ id }) => !graph.nodes.some((node) => node.id === id))

/** Brings one of them back, with the routes that led to it. All other edits stay. */
export function withDeletedStep(local: LocalDraft, stepId: string): WorkflowGraph {
  const others = deletedSteps(local).filter(({ id }) => id !== stepId)
  const before = others.reduce((graph, { id }) => removeWorkflowNode(graph, id), local.base)
  return mergeGraphs(removeWorkflowNode(before, stepId), local.graph, before).graph
}
