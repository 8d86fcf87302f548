/*
 * Finds the words for the steps and triggers of a workflow: a short title and a line on what each
 * does. Titles fall through a chain in which an empty string means "nothing useful here", so the
 * next source is tried with ||. Descriptions depend on the kind of step or schedule and say what
 * is not set yet. Text that people typed is put on one line before it is judged or shown.
 */
import { SCHEDULE_WEEKDAY_LABELS } from '@renderer/services/loomwell/schedules/recurrence'
import {
  type AgentNode,
  isAgentNode,
  isEndNode,
  isReviewNode,
  type WorkflowCadence,
  type WorkflowNode,
  type WorkflowRecurrence,
  type WorkflowTrigger,
} from '@renderer/services/loomwell/workflows/graph'

/** On one line, without white space around it. */
export const normalizeWorkflowText = (text: string | null | undefined): string =>
  (text ?? '').replace(/\s+/g, ' ').trim()

/** An id that was given by a machine, such as "step_3" or a UUID, says nothing. */
const GENERIC_ID =
  /^(?:(?:agent|node|step|task|workflow)(?:[_-](?:\d+|[\da-f]{8,}))?|[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}|[\da-f]{16,})$/i

const GENERIC_PROFILE = /^(?:generic(?: agent)?|agent|default)$/i

/** "review_draft.final" becomes "Review Draft Final"; empty when the id says nothing. */
function titleOfId(id: string | null | undefined): string {
  const name = normalizeWorkflowText(id)
  // The pattern has to match the whole name: "step_3" is dropped, while "review_step_3" becomes
  // "Review Step 3".
  if (GENERIC_ID.test(name)) return ''
  return name
    .split(/[\s_.-]+/)
    .filter(Boolean)
    .map((part) => part.charAt(0).toUpperCase() + part.slice(1).toLowerCase())
    .join(' ')
}

/** The first sentence of what the agent is told. */
function titleOfInstructions(instructions: string | null | undefined): string {
  // The lookbehind keeps the mark with its sentence, and white space must follow, so "1.2" does
  // not end one.
  const [sentence = ''] = normalizeWorkflowText(instructions).split(/(?<=[.!?])\s/, 1)
  const title = sentence.replace(/[.!?]+$/, '')
  // Up to 56 characters stay whole; a longer title is cut to 53 at most, plus the ellipsis.
  return title.length > 56 ? `${title.slice(0, 53).trimEnd()}…` : title
}

function titleOfAgent({ agent }: AgentNode): string {
  const profile = normalizeWorkflowText(agent.profile)
  // A profile also passes the test for ids, so one called "agent_2" gives way to the instructions.
  const profileTitle = GENERIC_PROFILE.test(profile) ? '' : titleOfId(profile)
  return profileTitle || titleOfInstructions(agent.instructions) || 'Agent'
}

function titleOfKind(node: WorkflowNode): string {
  if (isAgentNode(node)) return titleOfAgent(node)
  if (isReviewNode(node)) return 'Human Review'
  return isEndNode(node) ? 'End' : 'Step'
}

export const workflowNodeTitle = (node: WorkflowNode): string =>
  normalizeWorkflowText(node.label) || titleOfId(node.id) || titleOfKind(node)

/** One line that says what a step does; empty for a step that this program does not know. */
export function workflowNodeIntent(node: WorkflowNode): string {
  if (isAgentNode(node)) {
    return normalizeWorkflowText(node.agent.instructions) || 'Instructions are not set.'
  }
  if (isReviewNode(node)) {
    if (node.response_mode === 'required') {
      return normalizeWorkflowText(node.question) || 'Question is not set.'
    }
    const choices = node.choices.map(
      ({ label, value }) => normalizeWorkflowText(label) || normalizeWorkflowText(value),
    )
    // Choices without any name are dropped; if none is left, the text says that they are not set.
    const named = choices.filter(Boolean).join(', ')
    return named ? `Review choices: ${named}` : 'Review choices are not set.'
  }
  if (!isEndNode(node)) return ''
  const outcome = normalizeWorkflowText(node.outcome)
  return outcome ? `Workflow outcome: ${outcome}` : 'Workflow outcome is not set.'
}

export const workflowTriggerTitle = ({ label, type }: WorkflowTrigger): string =>
  normalizeWorkflowText(label) || (type === 'webhook' ? 'Webhook Start' : 'Scheduled Start')

export function workflowTriggerIntent({ type, cadence }: WorkflowTrigger): string {
  if (type === 'webhook') {
    return 'Webhook submissions start this Workflow and provide the Run input.'
  }
  // A cadence without a kind is treated like no cadence.
  if (!cadence?.kind) return 'Schedule cadence is not configured.'
  const { kind, when, recurrence, timezone } = cadence
  const zone = timezone ? ` · ${timezone}` : ''
  if (kind === 'one_shot') {
    if (!when) return 'One-time schedule; run time is not set.'
    return `One-time schedule: ${formatInstant(when, cadence)}${zone}`
  }
  // Any kind other than "one_shot" is read as recurring from here on.
  if (!recurrence) return 'Recurring schedule; cadence is not set.'
  return recurrenceText(recurrence) + zone
}

function formatInstant(when: string, { timezone }: WorkflowCadence): string {
  try {
    // An undefined locale means that of the machine, and an empty time zone becomes its local one.
    // An invalid date or an unknown zone makes format or the constructor throw, which the catch
    // relies on.
    return new Intl.DateTimeFormat(undefined, {
      dateStyle: 'medium',
      timeStyle: 'short',
      timeZone: timezone || undefined,
    }).format(new Date(when))
  } catch {
    return when // It is no date, or nobody knows its time zone.
  }
}

function recurrenceText(recurrence: WorkflowRecurrence): string {
  const { type, value, unit, weekdays } = recurrence
  if (type === 'interval') {
    // 0 counts as not set, since "Every 0 hours" would say nothing.
    return value && unit ? `Every ${value} ${unit}` : 'Recurring interval; cadence is not set.'
  }
  if (type === 'daily') return `Daily${timeOfDay(recurrence)}`
  if (type !== 'weekly') return 'Recurring schedule.'
  // Going through the labels and not the recorded days gives the order of the week, names each day
  // once and ignores numbers without a label. Day 0 is the first label.
  const days = SCHEDULE_WEEKDAY_LABELS.filter((_, day) => weekdays?.includes(day)).join(', ')
  return `Weekly${days && ` on ${days}`}${timeOfDay(recurrence)}`
}

function timeOfDay({ hour, minute }: WorkflowRecurrence): string {
  const isWithin = (value: number | null | undefined, end: number): value is number =>
    Number.isInteger(value) && Number(value) >= 0 && Number(value) < end
  // Hour and minute count only together and within range: 8 and 0 give " at 08:00", while 24 and 0
  // give no time at all.
  if (!isWithin(hour, 24) || !isWithin(minute, 60)) return ''
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  return ` at ${twoDigits(hour)}:${twoDigits(minute)}`
}
