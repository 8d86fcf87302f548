import { filledText, having, text } from '@shared/json/checks'
import { isRecord } from '@shared/json/records'
import { isAgentNode, isEndNode, isReviewNode } from '@renderer/services/loomwell/workflows/graph'
import { isRunOver } from '../runWording'
import type { RunSnapshot } from './createRunLog'

const isChoice = having({ label: text, value: filledText })
interface RunChoice {
  label: string
  value: string
}

export interface RunView {
  isOver: boolean
  canStop: boolean
  canContinue: boolean
  /** The ways on from the step that waits for its person. */
  choices: readonly RunChoice[]
  /** The outcome that the run has come to. */
  reachedId: string | null
  /** Each way that the run has gone, once. */
  paths: readonly { source: string; target: string }[]
}

function pathsOf({ events, graph, run }: RunSnapshot): RunView['paths'] {
  const paths = new Map<string, { source: string; target: string }>()
  for (const { data, kind, node_id } of events) {
    const isStart = kind === 'trigger_accepted'
    const source = isStart ? graph.trigger.id : node_id
    const target = isStart ? (run.retry_from_node_id ?? graph.nodes[0]?.id) : data?.target
    const isRoute = isStart || kind === 'node_completed' || kind === 'human_review_chosen'
    if (isRoute && source && text(target)) paths.set(`${source} ${target}`, { source, target })
  }
  return [...paths.values()]
}

function reachedOutcome({ events, graph }: RunSnapshot): string | null {
  const id = events.findLast(({ kind }) => kind === 'run_finished')?.node_id
  return graph.nodes.some((node) => node.id === id && isEndNode(node)) ? (id ?? null) : null
}

/** What a run has done, and what its person can do with it now. */
export function runView(snapshot: RunSnapshot): RunView {
  const { events, run } = snapshot
  const newest = events.at(-1)
  const isAt = (status: string, kind: string) =>
    run.status === status && newest?.kind === kind && newest.node_id === run.current_node_id
  const offered = isAt('waiting_for_human', 'human_review_wait') ? newest?.data?.choices : []
  return {
    isOver: isRunOver(run),
    canStop: !run.stop_requested_at && !isRunOver(run),
    canContinue: isAt('needs_attention', 'run_needs_attention'),
    choices: Array.isArray(offered) ? offered.filter(isRecord).filter(isChoice) : [],
    reachedId: reachedOutcome(snapshot),
    paths: pathsOf(snapshot),
  }
}

/** Whether there is more to say of a step than its card does. */
export function canInspect({ graph }: RunSnapshot, id: string, hasReviews: boolean): boolean {
  if (id === graph.trigger.id) return graph.trigger.type === 'webhook'
  const node = graph.nodes.find((each) => each.id === id)
  if (!node) return false
  return isAgentNode(node) || isEndNode(node) || (hasReviews && isReviewNode(node))
}
