/*
 * Moves workflow runs through their graph by timers on the deployment's clock. `start` queues a
 * run, and one second later `enter` takes it to the first step; from then on each agent step sets
 * the timer that enters the next one, until the run ends or reaches a review. Runs are changed in
 * place, so whoever holds one sees its progress. Both timers look at the status before they go on,
 * which lets a change from outside halt a run.
 */
import { isoTime, SECOND, type DeploymentClock } from '../clock.ts'
import { newId } from '../ids.ts'
import { targetsOf, type WorkflowGraph, type WorkflowNode } from './workflowGraph.ts'
import type { Workflow } from './workflows.ts'

export const RUN_STATUSES = [
  'queued',
  'running',
  'waiting_for_human',
  'needs_attention',
  'succeeded',
  'completed_without_result',
  'failed',
  'stopped',
] as const

export interface WorkflowRun {
  id: string
  user_id: string
  workflow_id: string
  workflow_title: string
  workflow_version_id: string
  version_number: number
  status: (typeof RUN_STATUSES)[number]
  source_kind: 'manual' | 'webhook' | 'schedule'
  accepted_at: string
  started_at: string | null
  terminal_at: string | null
  current_node_id: string | null
  /** Rises with every change of its state. */
  state_generation: number
  event_seq: number
  /** What a webhook brought. */
  input_text: string | null
  /** The version that runs. */
  graph: WorkflowGraph
}

export interface WorkflowRunStore {
  readonly runs: WorkflowRun[]
  /** Runs the saved version, one step after the other, until one waits for a person. */
  start(
    workflow: Workflow,
    run: Pick<WorkflowRun, 'source_kind'> & Partial<Pick<WorkflowRun, 'input_text'>>,
  ): WorkflowRun
}

const STEP = 3 * SECOND
/**
 * Counted in bytes of UTF-8, not in characters: "ö" takes two. Exactly 32768 bytes still pass.
 */
const MAX_INPUT_BYTES = 32 * 1024

/** Whether a webhook may bring a text. */
export const isWorkflowInput = (text: string): boolean =>
  text.trim() !== '' && !text.includes('\0') && Buffer.byteLength(text) <= MAX_INPUT_BYTES

export function createWorkflowRunStore(clock: DeploymentClock): WorkflowRunStore {
  const runs: WorkflowRun[] = []
  // Each state change has to go through here, or the generation would not rise with it.
  const change = (run: WorkflowRun, state: Partial<WorkflowRun>) =>
    Object.assign(run, state, { state_generation: run.state_generation + 1 })

  function enter(run: WorkflowRun, node: WorkflowNode | undefined) {
    // A route that leads to no step ends the run as an end step does. `current_node_id` stays at
    // the step before.
    if (!node || node.type === 'end') {
      change(run, { status: 'succeeded', terminal_at: isoTime(clock.now()) })
    } else if (node.type === 'human_review') {
      // No timer is set, so the run rests here.
      change(run, { status: 'waiting_for_human', current_node_id: node.id })
    } else {
      change(run, { status: 'running', current_node_id: node.id })
      // With two agent steps before the end, a run succeeds 1 + 3 + 3 = 7 seconds after it was
      // accepted.
      clock.after(STEP, () => {
        // Takes the first route, which is the first branch if the step has branches.
        const [next] = targetsOf(node)
        if (run.status === 'running')
          enter(
            run,
            run.graph.nodes.find(({ id }) => id === next?.to),
          )
      })
    }
  }

  return {
    runs,
    start(workflow, given) {
      const version = workflow.versions.at(-1)
      if (!version) throw new Error('Nothing was saved that could run')
      // `given` is spread last, so its input replaces the null above it. The graph is that of the
      // version just found, whatever is saved later.
      const run: WorkflowRun = {
        id: newId(),
        user_id: workflow.user_id,
        workflow_id: workflow.id,
        workflow_title: workflow.title,
        workflow_version_id: version.id,
        version_number: version.number,
        status: 'queued',
        accepted_at: isoTime(clock.now()),
        started_at: null,
        terminal_at: null,
        current_node_id: null,
        state_generation: 1,
        event_seq: 0,
        input_text: null,
        graph: version.graph,
        ...given,
      }
      runs.push(run)
      clock.after(SECOND, () => {
        if (run.status !== 'queued') return
        run.started_at = isoTime(clock.now())
        enter(run, run.graph.nodes[0])
      })
      return run
    },
  }
}

/** A run as its owner gets it. */
export const runRecord = ({
  user_id: _owner,
  graph: _graph,
  input_text: _input,
  ...run
}: WorkflowRun) => ({
  ...run,
  stop_requested_at: null,
  final_result: null,
  retry_allowed: false,
  retry_requires_confirmation: false,
  retry_unavailable_reason: null,
  retry_run_id: null,
  retry_of_run_id: null,
  retry_from_node_id: null,
})
