import { DAY, isoTime } from '../../clock.ts'
import type { InboxNotification } from '../inbox.ts'
import type { WorkflowGraph, WorkflowNode } from '../workflowGraph.ts'
import type { RunInput } from './input.ts'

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

/** An entry of a run's log, numbered from 1 without a gap. */
interface RunEvent {
  id: string
  seq: number
  workflow_run_id: string
  node_id: string | null
  attempt_id: string | null
  created_at: string
  kind: string
  data: Record<string, unknown>
}

/** What an agent wrote and used, in order. */
export type WorkItem =
  | { kind: 'assistant_text'; text: string }
  | { kind: 'tool'; tool: string; group?: string; mcp_server?: string; mcp_tool?: string }

/** One try of an agent at its step. */
export interface StepAttempt {
  id: string
  node_id: string
  attempt_number: number
  /** "initial" is the input of the run itself. */
  input_kind: 'initial' | 'handoff' | 'review'
  status: 'running' | 'succeeded' | 'failed' | 'stopped' | 'needs_attention'
  input_message: string
  output_message: string | null
  work_history: { version: 1; truncated: boolean; items: WorkItem[] }
  started_at: string
  terminal_at: string | null
}

/** One time that a step waited for a person. */
export interface ReviewWait {
  wait_seq: number
  node_id: string
  pause_generation: number
  predecessor: StepAttempt | null
  choice: string | null
  response_text: string | null
  submitted_at: string | null
  /** Leads to this review as long as it waits. */
  notice: InboxNotification
}

/** What a run has changed outside itself. */
export interface RunOutcome {
  type: 'file_change' | 'notification_sent'
  action?: 'created' | 'edited'
  path?: string
  filename?: string
  tool?: string
  notification_id?: string
}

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
  stop_requested_at: string | null
  final_result: string | null
  retry_run_id: string | null
  retry_of_run_id: string | null
  retry_from_node_id: string | null
  /** The version that runs. */
  graph: WorkflowGraph
  /** What a webhook brought. */
  input: RunInput | null
  events: RunEvent[]
  attempts: StepAttempt[]
  waits: ReviewWait[]
  outcomes: RunOutcome[]
  /** How long a step takes. Null: until somebody ends it. */
  stepMs: number | null
  /** Its person reads in the inbox what came of it. */
  tellsResult: boolean
  /** The next answer leaves out this entry of the log, as if it were not written yet. */
  missingEvent: number | null
}

const KEPT_MS = 7 * DAY

export const nodeOf = ({ graph }: WorkflowRun, id: string | null): WorkflowNode | undefined =>
  graph.nodes.find((node) => node.id === id)

/** Until when the whole input can be read; null while the run may still need it. */
export const inputExpiry = ({ input, terminal_at }: WorkflowRun): string | null =>
  input?.expires_at ?? (terminal_at && isoTime(Date.parse(terminal_at) + KEPT_MS))

const HIDDEN = [
  'user_id',
  'graph',
  'input',
  'events',
  'attempts',
  'waits',
  'outcomes',
  'stepMs',
  'tellsResult',
  'missingEvent',
]

/** A run as its owner gets it. */
export function runRecord(run: WorkflowRun): Record<string, unknown> {
  const hasFailed = run.status === 'failed'
  const hasBegun = run.attempts.some(({ node_id }) => node_id === run.current_node_id)
  return {
    ...Object.fromEntries(Object.entries(run).filter(([name]) => !HIDDEN.includes(name))),
    event_seq: run.events.length,
    retry_allowed: hasFailed && run.retry_run_id === null,
    /** Whatever the step has done already would be done twice. */
    retry_requires_confirmation: hasFailed && hasBegun,
    retry_unavailable_reason: null,
  }
}
