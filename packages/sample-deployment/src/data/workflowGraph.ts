/*
 * Turns the text of a workflow draft into a typed graph and a list of what is wrong with it. The
 * text is parsed, then checked against a strict schema, and then `issuesOf` looks for what a
 * schema cannot see, such as routes to steps that do not exist. A failure in the first two stages
 * leaves no graph; issues from the last one come together with the graph, so a draft can be
 * readable and still not fit to run. `targetsOf` fixes the order of a step's routes, on which both
 * the checks and the runs rely.
 */
import { parse, stringify } from 'yaml'
import { z } from 'zod'
import { recurrence } from './recurrence.ts'

const id = z.string().min(1)
const label = z.string().min(1).max(255).optional()
/**
 * At least 1 where it is given. Left out, it sets no limit.
 */
const guard = z.int().positive().optional()
const level = z.enum(['off', 'read_only', 'read_write'])

/**
 * A policy has to name each capability that is not optional, even to turn it off. One that says
 * just `loomwell: off` makes the whole graph unreadable.
 */
const capabilities = z.strictObject({
  loomwell: level,
  history: z.boolean(),
  web_search: z.boolean(),
  external_image_search: z.boolean(),
  max_web_searches: z.int().min(0).optional(),
  google: z.boolean(),
  microsoft: z.boolean(),
  pdf: z.boolean(),
  notifications: z.boolean(),
  schedules: z.boolean(),
  analysis: z.boolean(),
  send_email: z.boolean().optional(),
  email_provider: z.enum(['gmail', 'outlook']).nullable().optional(),
  email_account_identity: z
    .string()
    .regex(/^[0-9a-f]{64}$/)
    .nullable()
    .optional(),
  mcp_connectors: z.array(z.string()).optional(),
  gmail: level.optional(),
  google_calendar: level.optional(),
  google_contacts: level.optional(),
  google_drive: level.optional(),
  google_sheets: level.optional(),
  google_docs: level.optional(),
  outlook_mail: level.optional(),
  outlook_calendar: level.optional(),
  sharepoint: level.optional(),
})

/**
 * Both forms of `scope` are strict, so an object with `spaces` and `space_ids` together fits
 * neither and is refused.
 */
const agent = z.strictObject({
  id,
  label,
  type: z.literal('agent'),
  agent: z.strictObject({
    instructions: z.string().max(16_000),
    profile: z.string().min(1).optional(),
    capabilities: capabilities.optional(),
    scope: z
      .union([
        z.strictObject({ spaces: z.array(z.string()) }),
        z.strictObject({ space_ids: z.array(z.string()) }),
      ])
      .optional(),
  }),
  next: z.string().optional(),
  next_iteration_guard: guard,
  routing: z
    .strictObject({
      tag: z.string(),
      correction_limit: z.int().min(0),
      branches: z.array(
        z.strictObject({
          to: z.string(),
          pattern: z.string(),
          guidance: z.string().optional(),
          iteration_guard: guard,
        }),
      ),
      otherwise: z.strictObject({ to: z.string(), iteration_guard: guard }).optional(),
    })
    .optional(),
})
/**
 * The schema accepts an empty list of choices, so that a half-made review stays readable;
 * `issuesOf` reports it.
 */
const review = z.strictObject({
  id,
  label,
  type: z.literal('human_review'),
  question: z.string().max(65_536).optional(),
  response_mode: z.enum(['decision_only', 'required']).optional(),
  choices: z.array(
    z.strictObject({
      value: z.string(),
      label: z.string(),
      to: z.string(),
      allow_empty_response: z.boolean().optional(),
      iteration_guard: guard,
    }),
  ),
})
const end = z.strictObject({
  id,
  label,
  type: z.literal('end'),
  outcome: z.string().optional(),
})

/**
 * `type` decides which shape applies, so a webhook that still carries a cadence is refused. An
 * incomplete cadence passes here and is judged by `isComplete`.
 */
const trigger = z.discriminatedUnion('type', [
  z.strictObject({
    id,
    label,
    type: z.literal('schedule'),
    cadence: z
      .strictObject({
        kind: z.enum(['one_shot', 'recurring']).optional(),
        when: z.string().optional(),
        timezone: z.string().optional(),
        /** Half filled in while somebody edits the form. */
        recurrence: z.record(z.string(), z.unknown()).optional(),
      })
      .optional(),
  }),
  z.strictObject({ id, label, type: z.literal('webhook') }),
])

/** Strict, so that it notices whatever a client adds to a graph or loses of it. */
const graphSchema = z.strictObject({
  schema_version: z.literal(1),
  name: z.string().min(1).max(255),
  action_mode: z.enum(['auto', 'full']),
  trigger,
  nodes: z.array(z.discriminatedUnion('type', [agent, review, end])),
})
export type WorkflowGraph = z.output<typeof graphSchema>
export type WorkflowNode = WorkflowGraph['nodes'][number]

export interface WorkflowIssue {
  code: string
  path: string
  message: string
}

/**
 * A line width of 0 turns folding off, so long instructions are not broken over several lines.
 */
export const graphText = (graph: WorkflowGraph): string => stringify(graph, { lineWidth: 0 })

/**
 * Writes a path as people read it: "nodes", 2, "agent", "scope" becomes "nodes[2].agent.scope". A
 * problem with the whole value has an empty path.
 */
const place = (path: readonly PropertyKey[]) =>
  path.reduce<string>(
    (text, key) =>
      typeof key === 'number' ? `${text}[${key}]` : text ? `${text}.${String(key)}` : String(key),
    '',
  )

interface ReadGraph {
  graph: WorkflowGraph | null
  issues: WorkflowIssue[]
}

/** Each new deployment begins with the same ones, and to read them takes a seventh of its start. */
const readBefore = new Map<string, ReadGraph>()

/** Reads a draft, which may be YAML or JSON. Without a graph its issues say why. */
export function readGraph(text: string): ReadGraph {
  // The same text gives the same object each time. Whoever changed a graph from here would change
  // it for each later reader of that text, so copy it first.
  const read = readBefore.get(text) ?? readAnew(text)
  readBefore.set(text, read)
  return read
}

function readAnew(text: string): ReadGraph {
  try {
    const result = graphSchema.safeParse(parse(text))
    // The graph is handed out even when there are issues, so callers have to look at both.
    if (result.success) return { graph: result.data, issues: issuesOf(result.data) }
    return {
      graph: null,
      issues: result.error.issues.map(({ message, path }) => ({
        code: 'invalid_workflow',
        path: place(path),
        message: `${place(path)}: ${message}`,
      })),
    }
  } catch (error) {
    // The text could not be parsed, so there is no path to point at.
    return { graph: null, issues: [{ code: 'invalid_yaml', path: '', message: String(error) }] }
  }
}

/** Every step to which one leads on, in the order of its routes. */
export function targetsOf(node: WorkflowNode): { to: string; pattern?: string; value?: string }[] {
  if (node.type === 'end') return []
  // Choices and branches are passed on as they stand. Their `iteration_guard` is therefore still
  // there at run time, although the return type does not mention it.
  if (node.type === 'human_review') return node.choices
  const { next, routing } = node
  // The order matters, since a run falls back on the last route when no branch fits. Branches to A
  // and B, otherwise C and next D give A, B, C, D, and the fallback is D.
  return [
    ...(routing?.branches ?? []),
    ...(routing?.otherwise ? [routing.otherwise] : []),
    ...(next ? [{ to: next }] : []),
  ]
}

/** What keeps a readable draft from running. */
function issuesOf({ trigger, nodes }: WorkflowGraph): WorkflowIssue[] {
  const issues: WorkflowIssue[] = []
  const report = (code: string, path: string, message: string) =>
    issues.push({ code, path, message })
  if (trigger.type === 'schedule' && !isComplete(trigger.cadence)) {
    report('cadence_required', 'trigger.cadence', 'Choose when this Workflow runs.')
  }
  if (nodes.length === 0) report('steps_required', 'nodes', 'Add at least one step.')
  // The trigger's ID is in the list so that a step which shares it counts as a duplicate.
  const ids = [trigger.id, ...nodes.map(({ id: nodeId }) => nodeId)]
  nodes.forEach((node, index) => {
    const path = `nodes[${index}]`
    // With the IDs t, a, b, a, the first "a" is at 1 and the last at 3, so both of these steps are
    // reported.
    if (ids.indexOf(node.id) !== ids.lastIndexOf(node.id)) {
      report('duplicate_id', `${path}.id`, `Another step has the ID ${node.id}, too.`)
    }
    for (const { to } of targetsOf(node)) {
      // The trigger is in the list of IDs but nothing can lead back to it. An empty target reads
      // "There is no step to go to."
      if (!ids.includes(to) || to === trigger.id) {
        report('unknown_target', path, `There is no step ${to || 'to go to'}.`)
      }
    }
    if (node.type === 'human_review' && node.choices.length === 0) {
      report('choices_required', `${path}.choices`, 'Offer at least one choice.')
    }
    if (node.type === 'agent') checkAgent(node.agent, `${path}.agent`, report)
  })
  return issues
}

function checkAgent(
  { capabilities: policy, instructions, profile, scope }: z.output<typeof agent>['agent'],
  path: string,
  report: (code: string, path: string, message: string) => void,
) {
  if (!instructions.trim()) report('instructions_required', path, 'Say what this step does.')
  // Either of the two is enough.
  if (!policy && !profile) {
    report('capabilities_required', `${path}.capabilities`, 'Choose what this step may use.')
  }
  // Stays undefined without a scope, which the next check treats like an empty list.
  const spaces = scope && ('spaces' in scope ? scope.spaces : scope.space_ids)
  // Applies just to a step with its own policy; one that has a profile alone needs no Space here.
  if (policy && policy.loomwell !== 'off' && !spaces?.length) {
    report('space_scope_required', `${path}.scope`, 'Select at least one Space.')
  }
  if (policy?.send_email && policy.email_provider === null) {
    const message = 'Choose Gmail or Outlook before saving Workflow email access.'
    report('email_provider_required', `${path}.capabilities.email_provider`, message)
  }
}

function isComplete(
  cadence: Extract<WorkflowGraph['trigger'], { type: 'schedule' }>['cadence'],
): boolean {
  // A missing date is parsed as an empty text, which gives NaN and so counts as incomplete. So
  // does a cadence without a kind.
  if (cadence?.kind === 'one_shot') return !Number.isNaN(Date.parse(cadence.when ?? ''))
  return cadence?.kind === 'recurring' && recurrence.safeParse(cadence.recurrence).success
}
