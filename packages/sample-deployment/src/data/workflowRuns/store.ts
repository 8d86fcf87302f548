/*
 * Carries runs through their graphs and records each attempt, wait and log entry on the way.
 * `start` queues a run and sets a timer that calls `step`; the first call enters the first node,
 * later ones end the agent's current attempt. `enter` begins an agent, waits for a person or
 * finishes, and `complete` and `respond` lead back to it with the next target. The log is more
 * than a display: its length numbers the entries, and its targets are counted for the iteration
 * guards.
 */
import { isoTime, SECOND, type DeploymentClock } from '../../clock.ts'
import { newId } from '../../ids.ts'
import type { Inbox } from '../inbox.ts'
import type { Person } from '../people.ts'
import { targetsOf, type WorkflowNode } from '../workflowGraph.ts'
import type { Workflow } from '../workflows.ts'
import { runInput } from './input.ts'
import {
  nodeOf,
  type ReviewWait,
  type RunOutcome,
  type StepAttempt,
  type WorkflowRun,
  type WorkItem,
} from './run.ts'

/** What an agent makes of its step. */
export interface StepWork {
  /**
   * Becomes the input of the next agent, or the final result if the run finishes right after it.
   */
  output: string
  items?: WorkItem[]
  outcomes?: RunOutcome[]
  /** Chooses one of the step's branches. */
  result?: string
}

/** "badly" is a failure, "unfinished" leaves the step to its person. */
type StepEnd = 'well' | 'badly' | 'unfinished'

export interface RunStart extends Pick<WorkflowRun, 'source_kind'> {
  /**
   * Takes the place of a new ID.
   */
  id?: string
  input_text?: string | null
  /**
   * Null sets no timer, so the run moves only when `step` is called. Left out, it means STEP_MS.
   */
  stepMs?: number | null
  tellsResult?: boolean
}

/** What a step is given. */
interface StepInput extends Pick<StepAttempt, 'input_kind'> {
  message: string
}

interface Response {
  choice: string
  response_text: string | null
}

export interface WorkflowRunStore {
  readonly runs: WorkflowRun[]
  /** Runs the saved version, one step after the other, until one waits for a person. */
  start(workflow: Workflow, run: RunStart): WorkflowRun
  /** Ends the current step now. */
  step(run: WorkflowRun, end?: StepEnd): void
  /** The agent of the next step cannot begin, since something that it needs is away. */
  failBeforeStart(run: WorkflowRun, message: string): void
  /**
   * A running agent is merely asked to stop and halts when its step ends. In other states the run
   * halts at once.
   */
  stop(run: WorkflowRun): void
  /** Takes up a step that was left to its person. */
  resume(run: WorkflowRun): void
  /**
   * Does nothing unless the current step is a review that has a wait.
   */
  respond(run: WorkflowRun, response: Response): void
  /** Whether the run may go this way once more. */
  isOpen(run: WorkflowRun, from: string, route: { to: string; iteration_guard?: number }): boolean
  /** A new run from the step at which this one failed. */
  retry(run: WorkflowRun): WorkflowRun
}

interface RunHost {
  clock: DeploymentClock
  inbox: Inbox
  person(id: string): Person
  /**
   * Asked when a step ends well, not when it begins.
   */
  workAt(run: WorkflowRun, node: WorkflowNode): StepWork
}

/** How long agents take for a step, unless somebody says it. */
export const STEP_MS = 3 * SECOND
const FAILURE = 'The agent gave no answer in time'

export function createWorkflowRunStore(host: RunHost): WorkflowRunStore {
  const { clock, inbox, person, workAt } = host
  const runs: WorkflowRun[] = []
  // What `clock.after` returned for the run's last timer. It is called before another one is set
  // and when the run halts, so that no old timer ends a later step. That can also happen after the
  // timer has fired.
  const stepEnds = new WeakMap<WorkflowRun, () => void>()
  const now = () => isoTime(clock.now())

  function log(
    run: WorkflowRun,
    kind: string,
    data: Record<string, unknown> = {},
    place: { node_id?: string | null; attempt_id?: string } = {},
  ) {
    const event = { id: newId(), workflow_run_id: run.id, created_at: now(), kind, data }
    // Relies on entries never being removed: with four in the log, the next one is 5.
    const seq = run.events.length + 1
    run.events.push({ ...event, seq, node_id: null, attempt_id: null, ...place })
  }
  // Raises the generation once for each call, so what changes together belongs in one call.
  // Changes to attempts and log entries do not raise it.
  const change = (run: WorkflowRun, state: Partial<WorkflowRun>) =>
    Object.assign(run, state, { state_generation: run.state_generation + 1 })

  // The old timer is dropped first, even if null then leaves the run without a new one.
  function endStepLater(run: WorkflowRun, ms = run.stepMs) {
    stepEnds.get(run)?.()
    if (ms !== null)
      stepEnds.set(
        run,
        clock.after(ms, () => step(run)),
      )
  }

  // An ID that no step has, such as the empty one of a missing route, finishes the run.
  function enter(run: WorkflowRun, id: string, input: StepInput) {
    const node = nodeOf(run, id)
    if (node?.type === 'agent') begin(run, node, input)
    else if (node?.type === 'human_review') waitForPerson(run, node)
    else finish(run, node)
  }

  function begin(
    run: WorkflowRun,
    { id: node_id }: WorkflowNode,
    { input_kind, message }: StepInput,
  ) {
    // Attempts are numbered for each step: when a loop comes back to a step for the first time,
    // that is attempt 2.
    const attempt: StepAttempt = {
      id: newId(),
      node_id,
      attempt_number: run.attempts.filter((each) => each.node_id === node_id).length + 1,
      input_kind,
      status: 'running',
      input_message: message,
      output_message: null,
      work_history: { version: 1, truncated: false, items: [] },
      started_at: now(),
      terminal_at: null,
    }
    // `step` and `halt` take the last attempt for the current one, so a new one has to go to the
    // end of the list.
    run.attempts.push(attempt)
    change(run, { status: 'running', current_node_id: node_id })
    const { attempt_number, id: attempt_id } = attempt
    log(run, 'node_started', { attempt_number }, { node_id, attempt_id })
    endStepLater(run)
  }

  function waitForPerson(run: WorkflowRun, node: Extract<WorkflowNode, { type: 'human_review' }>) {
    // Comes before the notice is made, since the notice carries the generation that this change
    // brings about.
    change(run, { status: 'waiting_for_human', current_node_id: node.id })
    const choices = node.choices.map(({ label, value }) => ({ label, value }))
    log(run, 'human_review_wait', { choices }, { node_id: node.id })
    // The number of the entry just written. Nothing may be logged between the two lines.
    const wait_seq = run.events.length
    run.waits.push({
      wait_seq,
      node_id: node.id,
      pause_generation: run.waits.filter(({ node_id }) => node_id === node.id).length + 1,
      predecessor: run.attempts.at(-1) ?? null,
      choice: null,
      response_text: null,
      submitted_at: null,
      notice: inbox.askForReview(person(run.user_id), {
        title: run.workflow_title,
        runId: run.id,
        nodeId: node.id,
        waitSeq: wait_seq,
        generation: run.state_generation,
      }),
    })
  }

  /** The person is not awaited any more. */
  function closeWait({ notice }: ReviewWait) {
    if (notice.origin_ref) notice.origin_ref['review_available'] = false
  }

  function finish(run: WorkflowRun, node: WorkflowNode | undefined) {
    // An empty output counts as none, so the run ends as `completed_without_result`.
    const final_result = run.attempts.at(-1)?.output_message || null
    const status = final_result ? 'succeeded' : 'completed_without_result'
    const node_id = node?.id ?? null
    change(run, { status, final_result, terminal_at: now(), current_node_id: node_id })
    const outcome = node?.type === 'end' ? node.outcome : undefined
    log(run, 'run_finished', { status, ...(outcome && { outcome }) }, { node_id })
    if (run.tellsResult) inbox.bringResult(person(run.user_id), run.workflow_title, run.id)
  }

  function step(run: WorkflowRun, end: StepEnd = 'well') {
    // The first call just starts the run, and `end` plays no part in it. In a graph without steps
    // the empty ID leads straight to `finish`.
    if (run.status === 'queued') {
      run.started_at = now()
      const message = run.input?.text ?? `Run “${run.workflow_title}”.`
      return enter(run, run.graph.nodes[0]?.id ?? '', { input_kind: 'initial', message })
    }
    const attempt = run.attempts.at(-1)
    const node = nodeOf(run, run.current_node_id)
    // Calls for a run that waits or is over are ignored.
    if (run.status !== 'running' || !attempt || !node) return
    // A requested stop goes before any way of ending the step, so the agent's work is not asked
    // for.
    if (run.stop_requested_at) return halt(run)
    if (end === 'well') return complete(run, node, attempt)
    const place = { node_id: node.id, attempt_id: attempt.id }
    const isFailure = end === 'badly'
    const status = isFailure ? 'failed' : 'needs_attention'
    // The attempt is over in both cases. The run itself gets an end time just for a failure,
    // because an unfinished one can be resumed.
    Object.assign(attempt, { status, terminal_at: now() })
    change(run, { status, terminal_at: isFailure ? now() : null })
    if (isFailure) log(run, 'run_failed', { reason: 'agent_failed', message: FAILURE }, place)
    else log(run, 'run_needs_attention', { reason: 'lease_expired' }, place)
  }

  function complete(run: WorkflowRun, node: WorkflowNode, attempt: StepAttempt) {
    const { output, items = [], outcomes = [], result } = workAt(run, node)
    const work_history = { version: 1, truncated: false, items }
    Object.assign(attempt, { status: 'succeeded', output_message: output, work_history })
    attempt.terminal_at = now()
    run.outcomes.push(...outcomes)
    const routes = targetsOf(node)
    // The pattern is compared as plain text. With "yes" to A, "no" to B and otherwise C, the
    // result "no" leads to B, while "maybe" or no result leads to the last route, C. Routes
    // without a pattern are skipped in the search, or a missing result would match them.
    const route = routes.find(({ pattern }) => pattern && pattern === result) ?? routes.at(-1)
    const target = route?.to ?? ''
    const place = { node_id: node.id, attempt_id: attempt.id }
    // Has to be checked before `node_completed` is logged, because that entry would already count
    // as a passage. The attempt has succeeded even if the run stops here for attention.
    if (route && !isOpen(run, node.id, route)) {
      change(run, { status: 'needs_attention' })
      return log(run, 'run_needs_attention', { reason: 'iteration_guard', target }, place)
    }
    log(run, 'node_completed', { target }, place)
    enter(run, target, { input_kind: 'handoff', message: output })
  }

  // Counts the log entries of any kind that name this step and this target. With a guard of 2 the
  // route is open at none or one such entry and closed at two. Without a guard it stays open.
  const isOpen: WorkflowRunStore['isOpen'] = (run, from, { to, iteration_guard: most }) =>
    !most ||
    run.events.filter(({ data, node_id }) => node_id === from && data['target'] === to).length <
      most

  function halt(run: WorkflowRun) {
    stepEnds.get(run)?.()
    const attempt = run.attempts.at(-1)
    if (attempt?.status === 'running') {
      Object.assign(attempt, { status: 'stopped', terminal_at: now() })
    }
    // Closes earlier waits once more, which changes nothing for them.
    run.waits.forEach(closeWait)
    change(run, { status: 'stopped', terminal_at: now() })
    log(run, 'run_stopped', {}, { node_id: run.current_node_id })
  }

  // A function, so that no two runs share their arrays. A retry copies the old run and lays this
  // over it, so whatever must not carry over has to be listed here.
  const fresh = () => ({
    id: newId(),
    status: 'queued' as const,
    accepted_at: now(),
    started_at: null,
    terminal_at: null,
    current_node_id: null,
    state_generation: 1,
    stop_requested_at: null,
    final_result: null,
    retry_run_id: null,
    retry_of_run_id: null,
    retry_from_node_id: null,
    events: [],
    attempts: [],
    waits: [],
    outcomes: [],
    missingEvent: null,
  })

  // Makes `trigger_accepted` the first entry of each log, for retries too.
  function add(run: WorkflowRun) {
    runs.push(run)
    const { id, source_kind } = run
    log(run, 'trigger_accepted', { trigger_kind: source_kind, source_key: `${source_kind}:${id}` })
    return run
  }

  return {
    runs,
    step,
    isOpen,
    start(workflow, { id, input_text = null, source_kind, stepMs = STEP_MS, tellsResult = false }) {
      const version = workflow.versions.at(-1)
      if (!version) throw new Error('Nothing was saved that could run')
      // A given ID is spread after the fresh one and so wins. An empty input text is still an
      // input; only null means none.
      const run = add({
        ...fresh(),
        ...(id && { id }),
        user_id: workflow.user_id,
        workflow_id: workflow.id,
        workflow_title: workflow.title,
        workflow_version_id: version.id,
        version_number: version.number,
        graph: version.graph,
        source_kind,
        input: input_text === null ? null : runInput(input_text),
        stepMs,
        tellsResult,
      })
      // A run is queued for one second, however long its steps take. Null stays null and sets no
      // timer, and 0 stays 0.
      endStepLater(run, stepMs && SECOND)
      return run
    },
    failBeforeStart(run, message) {
      stepEnds.get(run)?.()
      const [first] = run.graph.nodes
      // A run that is still queued has no current step, so the failure is put down to the first
      // one.
      const node_id = run.current_node_id ?? first?.id ?? null
      change(run, { status: 'failed', terminal_at: now(), current_node_id: node_id })
      run.started_at ??= now()
      log(run, 'run_failed', { reason: 'connector_unreachable', message }, { node_id })
    },
    stop(run) {
      // Logged before the run can halt, so that the request stands ahead of `run_stopped`.
      log(run, 'run_stop_requested', {}, { node_id: run.current_node_id })
      change(run, { stop_requested_at: now() })
      if (run.status !== 'running') halt(run)
    },
    resume(run) {
      // Begins a new attempt with the input of the last one; the old attempt stays as it ended.
      // Without a current step just the log entry is written.
      const node_id = run.current_node_id
      const before = run.attempts.at(-1)
      log(run, 'run_continued', { pause_generation: 1 }, { node_id })
      const { input_kind = 'initial', input_message: message = '' } = before ?? {}
      if (node_id) enter(run, node_id, { input_kind, message })
    },
    respond(run, { choice, response_text }) {
      const wait = run.waits.at(-1)
      const node = nodeOf(run, run.current_node_id)
      if (!wait || node?.type !== 'human_review') return
      const target = node.choices.find(({ value }) => value === choice)?.to ?? ''
      Object.assign(wait, { choice, response_text, submitted_at: now() })
      closeWait(wait)
      log(run, 'human_review_chosen', { choice, target }, { node_id: node.id })
      // A review writes no output, so the next step gets that of the agent before it. An answer
      // follows below a line of dashes; if it is empty or null, the output goes on alone.
      const before = wait.predecessor?.output_message ?? ''
      const message = response_text ? `${before}\n\n---\n\n${response_text}` : before
      enter(run, target, { input_kind: 'review', message })
    },
    retry(run) {
      const node_id = run.current_node_id ?? ''
      // The order of the spreads matters: version, input and pace come from the old run, its
      // progress is reset, and the links to it are set last.
      const next = add({
        ...run,
        ...fresh(),
        retry_of_run_id: run.id,
        retry_from_node_id: node_id,
      })
      run.retry_run_id = next.id
      // A retry is not queued. It enters its step at once.
      next.started_at = now()
      // Repeats what the failed step was last given. If it never began, the run's own input is
      // used, or an empty text without one.
      const before = run.attempts.findLast((attempt) => attempt.node_id === node_id)
      const { input_kind = 'initial', input_message = run.input?.text ?? '' } = before ?? {}
      enter(next, node_id, { input_kind, message: input_message })
      return next
    },
  }
}
