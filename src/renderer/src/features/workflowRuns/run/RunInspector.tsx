/*
 * Shows the panel beside the graph for one selected step. The kind of node decides the content:
 * the run's input, a review, the final result or an agent's thread. The name given to the panel
 * comes from the same kinds, so a new kind needs an entry in both places.
 */
import { usePageEscape } from '@renderer/kit/controls/usePageEscape'
import {
  isAgentNode,
  isEndNode,
  isReviewNode,
  type WorkflowGraph,
} from '@renderer/services/loomwell/workflows/graph'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { RunInput } from '../input/RunInput'
import { RunResult } from '../result/RunResult'
import { WorkflowReviewPanel } from '../review/WorkflowReviewPanel'
import { NodeThread } from '../thread/NodeThread'
import type { RunSnapshot } from './createRunLog'

interface RunInspectorProps {
  api: WorkflowWorkspaceApi
  snapshot: RunSnapshot
  nodeId: string
  /** The outcome that the run has come to. */
  reachedId: string | null
  isConnected: boolean
  refresh(): void
  onClose(): void
}

/**
 * The values are typed as possibly missing, which makes the fallback below necessary. An unlisted
 * type, a null id and an id that matches no node all end up as "Run input".
 */
const NAMES: Readonly<Partial<Record<string, string>>> = {
  agent: 'execution thread',
  human_review: 'Workflow review',
  end: 'final result',
}

/** What the panel of a step shows. */
export const inspectorName = ({ nodes }: WorkflowGraph, nodeId: string | null): string =>
  NAMES[nodes.find(({ id }) => id === nodeId)?.type ?? ''] ?? 'Run input'

/** What there is to say of one step: what it was given, did, asked or brought. */
export function RunInspector(props: RunInspectorProps) {
  usePageEscape(props.onClose)
  // Script can put the focus on the panel, but the Tab key does not stop at it.
  return (
    <aside className="workflow-side" tabIndex={-1}>
      <Details {...props} />
    </aside>
  )
}

function Details(props: RunInspectorProps) {
  const { api, snapshot, nodeId, reachedId, isConnected, refresh, onClose } = props
  const { events, graph, run } = snapshot
  const node = graph.nodes.find(({ id }) => id === nodeId)
  // An id outside the graph's nodes stands for what started the run. The first node is passed as
  // the entry, or undefined if the graph has none.
  if (!node) return <RunInput api={api} run={run} entryId={graph.nodes[0]?.id} onClose={onClose} />
  if (isReviewNode(node)) {
    const step = { runId: run.id, nodeId }
    return <WorkflowReviewPanel api={api} step={step} onClose={onClose} onChanged={refresh} />
  }
  if (isEndNode(node)) {
    // A graph can have several ends; only the one that the run came to counts as reached.
    const isReached = node.id === reachedId
    return <RunResult {...{ api, run, node, isReached, onClose }} onRefresh={refresh} />
  }
  // Narrows the type for the thread. Any other kind leaves the panel empty.
  if (!isAgentNode(node)) return null
  return <NodeThread {...{ api, run, node, events, isConnected, onClose }} />
}
