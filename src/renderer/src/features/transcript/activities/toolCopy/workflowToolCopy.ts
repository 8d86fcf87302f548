/*
 * Words workflow tool calls as transcript rows and progress lines, and tells which running calls a
 * later one has made superfluous. A table gives each tool its icon, verb forms and subject; the
 * activity's action picks the verb form, and its message, unless generic, names the workflow
 * concerned. Rows and the superseding rule share the same reading of "running" and of the target,
 * so a change to either helper affects both.
 */
import type { LiveActivity } from '../liveActivity'
import type { ActivityIconKey, ToolCallActivityCopy, ToolPhases } from './toolActivityCopy'

interface VerbForms extends ToolPhases {
  failed: string
}

interface WorkflowTool {
  iconKey: ActivityIconKey
  verb: VerbForms
  subject: string
}

const finding = { running: 'Finding', completed: 'Found', failed: 'Could not find' }
const reading = { running: 'Reading', completed: 'Read', failed: 'Could not read' }
const checking = { running: 'Checking', completed: 'Checked', failed: 'Could not check' }
const creating = { running: 'Creating', completed: 'Created', failed: 'Could not create' }
const editing = { running: 'Editing', completed: 'Edited', failed: 'Could not edit' }
const replacing = { running: 'Replacing', completed: 'Replaced', failed: 'Could not replace' }
const deleting = { running: 'Deleting', completed: 'Deleted', failed: 'Could not delete' }

/**
 * A Map finds only its own keys, so a tool called "constructor" gives undefined. Keys are matched
 * in exact letter case.
 */
const WORKFLOW_TOOLS: ReadonlyMap<string, WorkflowTool> = new Map(
  Object.entries<WorkflowTool>({
    listWorkflows: { iconKey: 'read', verb: finding, subject: 'Workflows' },
    searchWorkflows: { iconKey: 'read', verb: finding, subject: 'Workflows' },
    readWorkflow: { iconKey: 'workflow', verb: reading, subject: 'Workflow' },
    readWorkflowSource: { iconKey: 'workflow', verb: reading, subject: 'Workflow' },
    readWorkflowRuns: { iconKey: 'read', verb: checking, subject: 'Workflow Runs' },
    readWorkflowFormat: { iconKey: 'read', verb: checking, subject: 'Workflow format' },
    workflowAuthoringSchema: { iconKey: 'read', verb: checking, subject: 'Workflow format' },
    createWorkflow: { iconKey: 'write', verb: creating, subject: 'Workflow Draft' },
    createWorkflowSource: { iconKey: 'write', verb: creating, subject: 'Workflow Draft' },
    adoptWorkflowSource: { iconKey: 'write', verb: creating, subject: 'Workflow Source' },
    editWorkflow: { iconKey: 'workflow', verb: editing, subject: 'Workflow' },
    replaceWorkflow: { iconKey: 'write', verb: replacing, subject: 'Workflow Draft' },
    deleteWorkflow: { iconKey: 'deleted', verb: deleting, subject: 'Workflow' },
    editWorkflowSource: { iconKey: 'workflow', verb: editing, subject: 'Workflow' },
    listWorkflowInput: { iconKey: 'read', verb: checking, subject: 'Workflow Input' },
    readWorkflowInput: { iconKey: 'read', verb: reading, subject: 'Workflow Input' },
  }),
)

/** Messages that say nothing about the workflow concerned. */
const GENERIC_MESSAGES: ReadonlySet<string> = new Set([
  'workflow authoring',
  'workflow input',
  'loomwell',
  'using tool',
  'using tools',
])

/**
 * A missing name is looked up as an empty text, which is no key of the table.
 */
const workflowTool = (tool: string | undefined): WorkflowTool | undefined =>
  WORKFLOW_TOOLS.get(tool?.trim() ?? '')

/**
 * Goes by the name alone, whereas the wording functions also ask for the kind 'tool_call'.
 */
export const isWorkflowToolName = (tool: string): boolean => workflowTool(tool) !== undefined

/**
 * A missing or blank action counts as running.
 */
function isRunning(activity: LiveActivity): boolean {
  const action = activity.action?.trim()
  return !action || action === 'running'
}

function workflowTarget(activity: LiveActivity): string | undefined {
  const message = activity.message.trim()
  // The set is compared in lower case, so its entries must be lower case; the tool's own name must
  // match exactly. "Using tools" is generic, "Invoice approval" is a target.
  const isGeneric = message === activity.tool?.trim() || GENERIC_MESSAGES.has(message.toLowerCase())
  return message && !isGeneric ? message : undefined
}

/**
 * Only 'failed' and 'unchanged' have endings of their own; any other action that is not running,
 * such as 'edited' or 'created', takes the completed form.
 */
function verbForm(activity: LiveActivity, verb: VerbForms): string {
  if (isRunning(activity)) return verb.running
  const action = activity.action?.trim()
  if (action === 'failed') return verb.failed
  return action === 'unchanged' ? 'Left unchanged' : verb.completed
}

export function workflowToolCallActivityCopy(
  activity: LiveActivity,
): ToolCallActivityCopy | undefined {
  const tool = activity.kind === 'tool_call' ? workflowTool(activity.tool) : undefined
  if (!tool) return undefined
  // This action changes the subject whatever the tool: readWorkflow with 'read_version' gives
  // "Read Workflow Version".
  const subject = activity.action?.trim() === 'read_version' ? 'Workflow Version' : tool.subject
  const heading = `${verbForm(activity, tool.verb)} ${subject}`
  const target = workflowTarget(activity)
  // With a target the heading moves into the prefix: a failed deleteWorkflow on "A" gives the
  // prefix "Could not delete Workflow" and the label "A".
  return target
    ? { iconKey: tool.iconKey, prefix: heading, label: target }
    : { iconKey: tool.iconKey, label: heading }
}

export function workflowToolProgressLabel(activity: LiveActivity): string | undefined {
  // The action is not looked at, so even a failed editWorkflow reads "Editing Workflow" here.
  const tool = activity.kind === 'tool_call' ? workflowTool(activity.tool) : undefined
  return tool && `${tool.verb.running} ${tool.subject}`
}

/** Whether a later activity of the list tells how this running one ended, so that it needs no row. */
export function supersededWorkflowActivity(
  activity: LiveActivity,
  activities: readonly LiveActivity[],
  index: number,
): boolean {
  // isRunning takes a missing action for running, so that case has to be ruled out first: such a
  // call keeps its row.
  if (activity.action === undefined || !isRunning(activity)) return false
  const target = workflowTarget(activity)
  // The later call must be of the same tool and over, whether it succeeded or failed. A running
  // call on "A" gives way to an edited " A " but not to "B"; without a target, any ended call of
  // that tool will do.
  return activities
    .slice(index + 1)
    .some(
      (later) =>
        later.tool === activity.tool &&
        !isRunning(later) &&
        (!target || later.message.trim() === target),
    )
}
