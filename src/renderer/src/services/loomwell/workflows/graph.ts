import {
  type Checked,
  filledText,
  flag,
  having,
  listOf,
  nullable,
  number,
  oneOf,
  text,
} from '@shared/json/checks'
import { isRecord } from '@shared/json/records'

/**
 * What a workflow does. The record is changed here and written back, so whatever this program does not
 * know of it stays in it: a step of an unknown kind is shown by its title and returned as it came.
 */
const maybeText = nullable(text)
const maybeNumber = nullable(number)

const isRoute = having(
  {},
  {
    /** The step that it leads to. Without one it is no route. */
    to: maybeText,
    /** The result that chooses this branch of an agent. */
    pattern: maybeText,
    /** Tells the agent when to choose it. */
    guidance: maybeText,
    /** What a reviewer reads, and the answer that it stands for. */
    label: maybeText,
    value: maybeText,
    /** This answer needs no words, though the step asks for them. */
    allow_empty_response: nullable(flag),
    /** How often a run may go this way. */
    iteration_guard: maybeNumber,
  },
)
export type WorkflowNodeRoute = Checked<typeof isRoute>

const isAgentWork = having(
  {},
  {
    instructions: maybeText,
    /** The key of an agent, else its definition id. It brings its own capabilities. */
    profile: maybeText,
    capabilities: nullable(isRecord),
    /** The Spaces that the step may use; older ones name them by their ids. */
    scope: nullable(
      having({}, { spaces: nullable(listOf(text)), space_ids: nullable(listOf(text)) }),
    ),
  },
)
const isRouting = having(
  { branches: listOf(isRoute) },
  { tag: maybeText, correction_limit: maybeNumber, otherwise: nullable(isRoute) },
)

export const isAgentNode = having(
  { id: filledText, type: oneOf(['agent']), agent: isAgentWork },
  {
    label: maybeText,
    /** The following step. With `routing`, the one that is taken when no route of it fits. */
    next: maybeText,
    next_iteration_guard: maybeNumber,
    routing: nullable(isRouting),
  },
)
export type AgentNode = Checked<typeof isAgentNode>

export const isReviewNode = having(
  { id: filledText, type: oneOf(['human_review']), choices: listOf(isRoute) },
  {
    label: maybeText,
    question: maybeText,
    /** "required" asks for words besides the choice. */
    response_mode: maybeText,
  },
)
export type ReviewNode = Checked<typeof isReviewNode>

export const isEndNode = having(
  { id: filledText, type: oneOf(['end']) },
  { label: maybeText, outcome: maybeText },
)
export type EndNode = Checked<typeof isEndNode>

const isNode = having({ id: filledText, type: text }, { label: maybeText })
/** A step. `isAgentNode`, `isReviewNode` and `isEndNode` tell which kind, and whether it can be read. */
export type WorkflowNode = Checked<typeof isNode> | AgentNode | ReviewNode | EndNode

const isRecurrence = having(
  {},
  {
    /** "interval" with value and unit, "daily", or "weekly" with its weekdays. */
    type: maybeText,
    value: maybeNumber,
    unit: maybeText,
    hour: maybeNumber,
    minute: maybeNumber,
    /** 0 is Monday. */
    weekdays: nullable(listOf(number)),
  },
)
export type WorkflowRecurrence = Checked<typeof isRecurrence>

const isCadence = having(
  {},
  {
    /** "one_shot" with `when`, or "recurring" with its recurrence. */
    kind: maybeText,
    when: maybeText,
    /** In which the cadence is read. */
    timezone: maybeText,
    recurrence: nullable(isRecurrence),
  },
)
export type WorkflowCadence = Checked<typeof isCadence>

const isTrigger = having(
  { id: filledText, type: text },
  { label: maybeText, cadence: nullable(isCadence) },
)
/** What starts a run: a "schedule" or a "webhook". */
export type WorkflowTrigger = Checked<typeof isTrigger>

export const isWorkflowGraph = having({
  name: text,
  trigger: isTrigger,
  /** The trigger leads to the first one. */
  nodes: listOf<WorkflowNode>(isNode),
})
export type WorkflowGraph = Checked<typeof isWorkflowGraph>
