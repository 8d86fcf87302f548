/*
 * Turns the YAML text of a workflow into a graph that can be drawn, or into one line that says why
 * not. The text is parsed first, then searched for repeated keys and too many aliases, and only
 * then unfolded into plain values and checked against the schema. Last, the ids of the trigger and
 * the steps are compared. The first problem found ends the reading, and what the parser throws is
 * returned as a problem too, so callers need not catch it.
 */
import { type Document, isScalar, LineCounter, parseDocument, visit } from 'yaml'
import { z } from 'zod'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'

/** A file as a graph, or why it cannot be read. */
export interface WorkflowFileGraph {
  graph: WorkflowGraph | null
  problem: string | null
}

/**
 * A key left blank in YAML is null, which optional() refuses: "label:" with nothing after it
 * fails, while a missing label passes.
 */
const text = z.string().optional()
const number = z.number().optional()
const id = z.string().min(1)

const route = z.object({
  to: text,
  pattern: text,
  guidance: text,
  label: text,
  value: text,
  allow_empty_response: z.boolean().optional(),
})

/**
 * The type picks the one shape that is checked, so a problem names the field of that kind; an
 * unknown type is reported at "nodes.1.type".
 */
const node = z.discriminatedUnion('type', [
  z.object({
    id,
    label: text,
    type: z.literal('agent'),
    agent: z.object({ instructions: z.string(), profile: text }),
    next: text,
    routing: z.object({ branches: z.array(route), otherwise: route.optional() }).optional(),
  }),
  z.object({
    id,
    label: text,
    type: z.literal('human_review'),
    question: text,
    response_mode: z.enum(['decision_only', 'required']).optional(),
    choices: z.array(route),
  }),
  z.object({ id, label: text, type: z.literal('end'), outcome: text }),
])

const recurrence = z.object({
  type: z.enum(['interval', 'daily', 'weekly']).optional(),
  value: number,
  unit: z.enum(['minutes', 'hours']).optional(),
  hour: number,
  minute: number,
  weekdays: z.array(z.number()).optional(),
})

/** What can be seen of a workflow. What its steps may use is left to the deployment. */
const file = z.object({
  schema_version: z.literal(1),
  name: z.string(),
  action_mode: z.enum(['auto', 'full']),
  trigger: z.object({
    id,
    label: text,
    type: z.enum(['schedule', 'webhook']),
    cadence: z
      .object({
        kind: z.enum(['one_shot', 'recurring']).optional(),
        when: text,
        timezone: text,
        recurrence: recurrence.optional(),
      })
      .optional(),
  }),
  nodes: z.array(node),
})

const unreadable = (problem: string): WorkflowFileGraph => ({ graph: null, problem })

/** Each is looked for in the whole file. */
const MAX_ALIASES = 200

/** What the parser would need minutes for in a long file: it compares each key with all others. */
function findFault(document: Document.Parsed): { message: string; at: number } | null {
  let fault: ReturnType<typeof findFault> = null
  let aliases = 0
  visit(document, {
    Alias(_, { range }) {
      aliases += 1
      if (aliases <= MAX_ALIASES) return undefined
      // The 201st alias ends the whole walk, however many follow.
      fault = { message: 'There are too many aliases', at: range?.[0] ?? 0 }
      return visit.BREAK
    },
    Map(_, { items }) {
      // A new set for each mapping: two steps may both have an "id" key, but one step may not have
      // it twice. Keys that are not scalars are compared as nodes, not by their content.
      const known = new Set<unknown>()
      for (const { key } of items) {
        const name = isScalar(key) ? key.value : key
        if (known.has(name)) {
          fault = { message: 'Map keys must be unique', at: (isScalar(key) && key.range?.[0]) || 0 }
          return visit.BREAK
        }
        known.add(name)
      }
      return undefined
    },
  })
  return fault
}

export function readWorkflowFileGraph(content: string): WorkflowFileGraph {
  try {
    const lineCounter = new LineCounter()
    // Pretty errors would put the position and an excerpt over several lines into the message;
    // without them it stays short, and the line counter supplies the place. The parser's own check
    // of keys is off because findFault does it in one pass.
    const document = parseDocument(content, { lineCounter, prettyErrors: false, uniqueKeys: false })
    const [error] = document.errors
    // A document with syntax errors is not walked; its first error is the one told.
    const fault = error ? { message: error.message, at: error.pos[0] } : findFault(document)
    if (fault) {
      const { line, col } = lineCounter.linePos(fault.at)
      return unreadable(`${fault.message} at line ${line}, column ${col}`)
    }
    // A few lines can stand for gigabytes by referring to each other: the parser refuses to unfold them.
    const checked = file.safeParse(document.toJS())
    if (!checked.success) {
      const [issue] = checked.error.issues
      // The path ['nodes', 1, 'type'] reads "nodes.1.type", counted from 0. A file that is a list
      // as a whole has an empty path and is called "Workflow".
      return unreadable(`${issue?.path.join('.') || 'Workflow'}: ${issue?.message}`)
    }
    const { trigger, nodes } = checked.data
    // The trigger shares its ids with the steps, so a step called "monday" clashes with a trigger
    // "monday".
    const ids = [trigger.id, ...nodes.map((each) => each.id)]
    if (new Set(ids).size < ids.length) {
      return unreadable('Workflow node IDs must be unique to display the graph.')
    }
    // The schema drops keys that it does not name, so the capabilities of an agent are not in this
    // graph.
    return { graph: checked.data, problem: null }
  } catch (failure) {
    const reason = failure instanceof Error ? failure.message : ''
    return unreadable(reason || 'Unable to read Workflow YAML.')
  }
}
