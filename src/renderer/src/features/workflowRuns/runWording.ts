import { recordOf } from '@shared/json/records'
import { workflowNodeTitle } from '@renderer/features/workflowGraph'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import type {
  WorkflowRun,
  WorkflowRunEvent,
} from '@renderer/services/loomwell/workflows/runRecords'

/** What people read for the status of a run, in the order in which a filter offers them. */
export const RUN_LABEL: Readonly<Record<string, string>> = {
  queued: 'Queued',
  running: 'Running',
  waiting_for_human: 'Waiting for review',
  needs_attention: 'Needs attention',
  succeeded: 'Succeeded',
  completed_without_result: 'Completed without result',
  failed: 'Failed',
  stopped: 'Stopped',
}

/** The same for a workflow. */
export const WORKFLOW_STATUS: Readonly<Record<string, string>> = {
  draft: 'Draft',
  live: 'Active',
  paused: 'Inactive',
  completed: 'Completed',
  archived: 'Archived',
}

/** Whether it goes on by itself. */
export const runIsLive = ({ status }: Pick<WorkflowRun, 'status'>): boolean =>
  status === 'queued' || status === 'running'

const OVER = ['succeeded', 'completed_without_result', 'failed', 'stopped']

/** Nothing more happens to it. */
export const isRunOver = ({ status }: Pick<WorkflowRun, 'status'>): boolean => OVER.includes(status)

export function runSourceLabel(source: string | null | undefined): string {
  if (source === 'manual') return 'Manual'
  return source === 'webhook' ? 'Webhook' : 'Schedule'
}

/** What a step is called in the version that runs. */
export function nodeTitle(graph: WorkflowGraph, id: string | null | undefined): string {
  if (!id || id === graph.trigger.id) return 'Trigger'
  const node = graph.nodes.find((each) => each.id === id)
  return node ? workflowNodeTitle(node) : id
}

/** "59s", "61m 5s", and "—" before it has begun. */
export function runDuration(
  { started_at, terminal_at }: Pick<WorkflowRun, 'started_at' | 'terminal_at'>,
  now: number,
): string {
  if (!started_at) return '—'
  const end = terminal_at ? Date.parse(terminal_at) : now
  const seconds = Math.max(0, Math.floor((end - Date.parse(started_at)) / 1000))
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`
}

const spaced = (reason: unknown) => String(reason ?? '').replaceAll('_', ' ')

const EVENT_TEXTS: Record<string, (data: Record<string, unknown>) => string> = {
  trigger_accepted({ trigger_kind: kind }) {
    if (kind === 'manual') return 'Manual run accepted'
    return `${kind === 'webhook' ? 'Webhook' : 'Scheduled'} trigger accepted`
  },
  node_started: ({ attempt_number }) => `Started · attempt ${attempt_number}`,
  node_completed: ({ target }) => `Completed → ${target}`,
  node_correction_requested: ({ count, limit }) => `Route correction · ${count}/${limit}`,
  run_finished: ({ status }) => RUN_LABEL[String(status)] ?? '',
  run_failed: ({ message, reason }) => `Failed · ${message ?? spaced(reason)}`,
  run_needs_attention: ({ reason }) => `Needs attention · ${spaced(reason)}`,
  run_continued: () => 'Continued',
  human_review_wait: () => 'Waiting for review',
  human_review_chosen: ({ choice, target }) => `Review: ${choice} → ${target}`,
  run_stop_requested: () => 'Stop requested · an in-flight action may finish',
  run_stopped: () => 'Stopped',
}

/** One line of a run's log; empty for an event that this program does not know. */
export const runEventLabel = ({ data, kind }: Pick<WorkflowRunEvent, 'data' | 'kind'>): string =>
  EVENT_TEXTS[kind]?.(recordOf(data)) ?? ''
