import { createContext } from 'react'

/** How far a run is at a step. */
export type WorkflowNodeState =
  | 'completed'
  | 'running'
  | 'waiting'
  | 'attention'
  | 'failed'
  | 'stopped'

/** What changes while the graph stays: only the cards and routes that it concerns are drawn again. */
export interface WorkflowCanvasStates {
  selectedNodeId: string | null
  /** The step that a line of the log belongs to. */
  highlightedNodeId?: string | null
  onSelectNode(nodeId: string): void
  /** By the ids of the trigger and the steps. Without it the canvas shows no run. */
  nodeStates?: Readonly<Record<string, WorkflowNodeState>>
  executedPaths?: readonly { source: string; target: string }[]
  /** Steps that carry a mark, since something in them needs attention. */
  nodesWithIssues?: readonly string[]
}

export const CanvasStates = createContext<WorkflowCanvasStates>({
  selectedNodeId: null,
  onSelectNode: () => {},
})
