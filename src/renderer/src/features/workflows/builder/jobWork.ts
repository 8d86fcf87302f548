/*
 * Condenses the event list of one Builder job into what a view can show: whether the job is over,
 * its duration, its steps and a closing line. `jobWork` settles the newest status first, because
 * `stepsOf` needs to know whether the job is over to judge calls that never reported an end.
 * Nothing is kept between calls, and the events must come oldest first, since the latest status
 * and the latest state of a call are found by position.
 */
import { textOf } from '@shared/json/records'
import type { StepState } from '@renderer/features/builder'
import type { WorkflowBuilderEvent } from '@renderer/services/loomwell/workflows/builderApi'
import { isActiveStatus } from './conversation'

export interface WorkStep {
  readonly key: string
  readonly state: StepState
  readonly text: string
  /** Says in words what the icon shows. */
  readonly stateLabel?: string
}

/** What the Builder did for one message. */
export interface JobWork {
  readonly isOver: boolean
  /** How long it has taken until then; null when nobody knows. */
  durationMs(nowMs: number): number | null
  readonly steps: readonly WorkStep[]
  /** Why there may be no answer; undefined when all went well. */
  readonly ending: WorkStep | undefined
}

const OPERATIONS: Readonly<Record<string, string>> = {
  read_workflow: 'Read workflow',
  update_workflow_draft: 'Edit workflow',
  validate_workflow_draft: 'Check workflow',
  list_workflow_spaces: 'List Spaces',
  list_workflow_space_tree: 'Browse Space tree',
}

const STATE_LABELS: Readonly<Record<StepState, string>> = {
  running: 'Working: ',
  failed: 'Needs correction: ',
  stopped: 'Stopped: ',
  done: 'Done: ',
}

/**
 * Only these two statuses have a closing line; looking up another one gives undefined, although
 * the Record type does not say so.
 */
const ENDINGS: Readonly<Record<string, WorkStep>> = {
  stopped: { key: 'end', state: 'stopped', text: 'Stopped.' },
  failed: { key: 'end', state: 'failed', text: 'The request could not be completed.' },
}

export function jobWork(events: readonly WorkflowBuilderEvent[]): JobWork {
  const statuses = events.filter(({ type }) => type === 'job_status')
  const last = statuses.at(-1)
  const status = textOf(last?.payload.status) ?? 'running'
  const isOver = !isActiveStatus(status)
  const begun = (name: string) => statuses.find(({ payload }) => payload.status === name)?.at
  // Time in the queue stops counting once a 'running' event exists. With neither event the date is
  // invalid, and `durationMs` returns null.
  const start = Date.parse(begun('running') ?? begun('queued') ?? '')
  const end = Date.parse(last?.at ?? '')
  return {
    isOver,
    durationMs(nowMs) {
      const duration = (isOver ? end : nowMs) - start
      // A clock behind the event times would give a negative value: a start at 5000 ms and `nowMs`
      // 3000 yield 0, not -2000.
      return Number.isNaN(duration) ? null : Math.max(0, duration)
    },
    steps: stepsOf(events, isOver),
    ending: ENDINGS[status],
  }
}

/** A call stands where it began, in its latest state. */
function stepsOf(events: readonly WorkflowBuilderEvent[], isOver: boolean): WorkStep[] {
  const steps = new Map<string, WorkStep>()
  for (const { payload, seq, type } of events) {
    if (type === 'tool_activity') {
      // The prefix keeps calls apart from the bare `seq` keys below: call 7 is "call 7", event 7
      // is "7". Setting a Map key again replaces its value but keeps its place.
      const key = `call ${String(payload.call_id)}`
      const state = stepState(payload.state, isOver)
      const text = OPERATIONS[String(payload.operation)] ?? 'Draft operation'
      steps.set(key, { key, state, text, stateLabel: STATE_LABELS[state] })
    }
    const key = String(seq)
    if (type === 'draft_diff') steps.set(key, { key, state: 'done', text: 'Workflow edited' })
    if (type !== 'validation') continue
    steps.set(
      key,
      payload.valid === true
        ? { key, state: 'done', text: 'Draft validation passed' }
        : { key, state: 'failed', text: 'Draft needs corrections' },
    )
  }
  return [...steps.values()]
}

/** What had not ended with its job never will. */
function stepState(state: unknown, isOver: boolean): StepState {
  // States other than 'started' and 'failed' count as done.
  if (state === 'started') return isOver ? 'stopped' : 'running'
  return state === 'failed' ? 'failed' : 'done'
}
