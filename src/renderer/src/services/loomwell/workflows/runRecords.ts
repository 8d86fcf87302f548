import {
  anything,
  type Checked,
  filledText,
  flag,
  having,
  listOf,
  nullable,
  number,
  text,
  wholeNumber,
} from '@shared/json/checks'
import { isRecord } from '@shared/json/records'
import { withReadableRows } from '../invalidAnswer'

const maybeText = nullable(text)

export const isWorkflowRun = having(
  {
    id: filledText,
    workflow_id: text,
    /** "queued" and "running" ones go on by themselves. */
    status: text,
    /** Rises with every change of the run's state; commands name the one that the person saw. */
    state_generation: wholeNumber(),
  },
  {
    /** As the workflow was called then. */
    workflow_title: maybeText,
    workflow_version_id: maybeText,
    version_number: nullable(number),
    /** What started it: "manual", "webhook" or "schedule". */
    source_kind: maybeText,
    accepted_at: maybeText,
    started_at: maybeText,
    terminal_at: maybeText,
    current_node_id: maybeText,
    /** The number of the last entry in its log. */
    event_seq: nullable(wholeNumber()),
    stop_requested_at: maybeText,
    final_result: maybeText,
    retry_allowed: nullable(flag),
    retry_requires_confirmation: nullable(flag),
    retry_unavailable_reason: maybeText,
    retry_run_id: maybeText,
    retry_of_run_id: maybeText,
    retry_from_node_id: maybeText,
  },
)
export type WorkflowRun = Checked<typeof isWorkflowRun>

export const isWorkflowRunEvent = having(
  {
    id: text,
    /** Counts from 1 within a run, without a gap. */
    seq: wholeNumber(1),
    kind: text,
  },
  {
    workflow_run_id: maybeText,
    node_id: maybeText,
    attempt_id: maybeText,
    created_at: maybeText,
    /** What belongs to its kind. */
    data: nullable(isRecord),
  },
)
/** An entry in the log of a run. */
export type WorkflowRunEvent = Checked<typeof isWorkflowRunEvent>

/** What an agent of a workflow wrote and used, in order. */
const isWorkItem = having(
  {},
  {
    kind: maybeText,
    text: maybeText,
    tool: maybeText,
    group: maybeText,
    mcp_server: maybeText,
    mcp_tool: maybeText,
  },
)

const isWorkHistory = having({ items: listOf(isWorkItem) }, { version: anything, truncated: flag })
/** Only version 1 tells what an agent did. */
export type RecordedWork = Checked<typeof isWorkHistory>

const isActivity = having(
  {},
  {
    type: maybeText,
    action: maybeText,
    path: maybeText,
    filename: maybeText,
    tool: maybeText,
    notification_id: maybeText,
  },
)

export const isWorkflowResult = having(
  { workflow_run_id: filledText, workflow_id: text, title: text, final_message: text },
  {
    version_number: nullable(number),
    work_history: nullable(isWorkHistory),
    activities: nullable(listOf(isActivity)),
    history_unavailable: nullable(flag),
    started_at: maybeText,
    terminal_at: maybeText,
    active_duration_ms: nullable(number),
  },
)
/** What a run has brought in the end. */
export type WorkflowResult = Checked<typeof isWorkflowResult>

/** A step that cannot be read is no reason to withhold what an agent wrote, nor is a newer kind of history. */
export function withReadableWork(value: unknown): unknown {
  if (!isRecord(value)) return value
  const work = withReadableRows(value.work_history, { items: isWorkItem })
  return { ...value, work_history: isWorkHistory(work) ? work : null }
}

export const withReadableSteps = (answer: unknown): unknown =>
  withReadableWork(withReadableRows(answer, { activities: isActivity }))

export const isNodeAttempt = having(
  {},
  {
    id: maybeText,
    attempt_number: nullable(number),
    /** "initial" when it was given the run's own input. */
    input_kind: maybeText,
    status: maybeText,
    input_message: maybeText,
    output_message: maybeText,
    work_history: nullable(isWorkHistory),
    started_at: maybeText,
    terminal_at: maybeText,
  },
)
/** One try of an agent at its step. */
export type WorkflowNodeAttempt = Checked<typeof isNodeAttempt>

const isReviewRecord = having(
  { wait_seq: wholeNumber() },
  {
    pause_generation: nullable(number),
    predecessor: nullable(isNodeAttempt),
    choice: maybeText,
    response_text: maybeText,
    submitted_at: maybeText,
  },
)
/** One time that the step waited for a person. */
export type WorkflowReviewRecord = Checked<typeof isReviewRecord>

const isReviewChoice = having(
  { value: filledText, label: text },
  { target_label: maybeText, available: flag, allow_empty_response: nullable(flag) },
)
/** A way on from the step. */
export type WorkflowReviewChoice = Checked<typeof isReviewChoice>

export const isWorkflowReview = having(
  {
    workflow_run_id: filledText,
    node_id: filledText,
    /** The run's. */
    status: text,
    /** The run waits for this person's answer now. */
    actionable: flag,
    /** Rises with every change of the run's state. */
    state_generation: wholeNumber(),
    choices: listOf(isReviewChoice),
    /** The newest first. */
    records: listOf(isReviewRecord),
  },
  {
    title: maybeText,
    question: maybeText,
    /** "required" asks for words besides the choice. */
    response_mode: maybeText,
    /** Where older records begin. */
    next_before_seq: nullable(wholeNumber()),
    current_node_id: maybeText,
  },
)
export type WorkflowReview = Checked<typeof isWorkflowReview>

/** People can answer whatever is kept of the work before. */
export function withReadableRecords(answer: unknown): unknown {
  if (!isRecord(answer) || !Array.isArray(answer.records)) return answer
  const records = answer.records.map((record: unknown) =>
    isRecord(record) ? { ...record, predecessor: withReadableWork(record.predecessor) } : record,
  )
  return { ...answer, records }
}

export interface WorkflowReviewResponse {
  expected_state_generation: number
  /** The same for every try. */
  idempotency_key: string
  choice: string
  response_text: string
}
