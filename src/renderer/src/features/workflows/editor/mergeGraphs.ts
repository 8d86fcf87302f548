import {
  workflowGraphConnections,
  workflowNodeTitle,
  workflowTriggerTitle,
  withoutRoutes,
} from '@renderer/features/workflowGraph'
import { isRecord, textOf } from '@shared/json/records'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import { mergeChanges, type Place } from '@renderer/services/drafts/mergeChanges'
import type { WorkflowGraph, WorkflowNode } from '@renderer/services/loomwell/workflows/graph'
import { freeQuestionIds, liftQuestions, putQuestions, withIds } from './addedQuestions'
import { withSoundTools } from './soundTools'

/** What both sides have changed, as people call it. */
export interface Meeting {
  /** Fields in which the person's version stands. */
  conflicts: string[]
  /** What the others have written there, by field. */
  otherTexts: ReadonlyMap<string, string>
  /** Steps that the person has deleted, and that are back since somebody else has changed them. */
  returned: string[]
  /** Steps that somebody else has deleted, and that stay since the person has changed them. */
  kept: string[]
}

export interface MergedGraph extends Meeting {
  graph: WorkflowGraph
  /** New ids of the person's own questions, by those before. */
  renamed: ReadonlyMap<string, string>
}

/** By the last member that leads there. */
const FIELD_NAMES: Record<string, string> = {
  name: 'the name',
  label: 'Label',
  trigger: 'Trigger',
  instructions: 'Instructions',
  profile: 'Sub-agent Profile',
  capabilities: 'Tools and MCPs',
  scope: 'Allowed Spaces',
  question: 'Review question',
  response_mode: 'Response',
  outcome: 'Outcome',
}

/** Only the Builder changes these, but for the routes that come and go with a step. */
const ROUTES = ['next', 'next_iteration_guard', 'routing']

type Steps = ReadonlyMap<string, WorkflowNode>
const stepsOf = ({ nodes }: WorkflowGraph): Steps => new Map(nodes.map((node) => [node.id, node]))

/**
 * Joins the edits of a person with what the Builder or a colleague has done to the draft meanwhile, by step and
 * field: an edited word never undoes new routes.
 */
export function mergeGraphs(
  base: WorkflowGraph,
  edited: WorkflowGraph,
  theirs: WorkflowGraph,
): MergedGraph {
  const renamed = freeQuestionIds(base, edited, theirs)
  const mine = withIds(edited, renamed)
  const lifted = liftQuestions(base, mine, theirs)
  const sides = [base, withRoutesOf(base, lifted.graph), withRoutesOf(base, theirs)] as const
  const conflicts: Place[] = []
  const onConflict = (place: Place) => void conflicts.push(place)
  const [before, own, others] = withJoinedLabels(sides, onConflict)
  const changed = changedKinds(own, others)
  const merged = mergeChanges(before, own, others, {
    // What has become something else has no use for the fields of the former one.
    isWhole: ([part = '', id = '', ...rest]) =>
      part === 'trigger' || (part === 'nodes' && changed.has(id) && rest.length === 0),
    isTheirs: ([part, , field = '', , member]) =>
      part === 'nodes' && (ROUTES.includes(field) || member === 'to'),
    onConflict,
  })

  const joined = putQuestions(merged, lifted.questions)
  const [steps, ownSteps, otherSteps] = [stepsOf(joined), stepsOf(own), stepsOf(others)]
  const isGone = goneFrom(joined, [base, mine, theirs], theirs)
  const nodes = joined.nodes.map((node) => {
    const [ownStep, otherStep] = [ownSteps.get(node.id), otherSteps.get(node.id)]
    const sound = withSoundTools(node, ownStep, otherStep)
    if (sound !== node) onConflict(['nodes', node.id, 'capabilities'])
    return withoutRoutes(sound, isGone)
  })
  const stayed = base.nodes.filter(({ id }) => steps.has(id)).map(({ id }) => id)
  const titleOf = (id: string) => titleOfStep(steps.get(id), id)
  return {
    graph: { ...joined, nodes },
    conflicts: [...new Set(conflicts.map((place) => nameOfPlace(place, joined)))],
    otherTexts: new Map(
      conflicts.map((place) => [nameOfPlace(place, joined), textAt(theirs, place)]),
    ),
    returned: stayed.filter((id) => !ownSteps.has(id)).map(titleOf),
    kept: stayed.filter((id) => !otherSteps.has(id)).map(titleOf),
    renamed,
  }
}

/**
 * Whoever deletes a step does not mean to change those that lead to it. So they lead there until it is known
 * whether it stays, and where they lead by now.
 */
function withRoutesOf(base: WorkflowGraph, side: WorkflowGraph): WorkflowGraph {
  const [before, steps] = [stepsOf(base), stepsOf(side)]
  const isDeleted = (id: string) => before.has(id) && !steps.has(id)
  const nodes = side.nodes.map((node) => {
    const was = before.get(node.id)
    if (!was) return node
    const without = withoutRoutes(was, isDeleted)
    return hasSameContent(without, was) ? node : mergeChanges(without, node, was)
  })
  return { ...side, nodes }
}

/** Whatever is taken as a whole goes without its label, which anybody may change beside it. */
function withJoinedLabels(
  sides: readonly [base: WorkflowGraph, mine: WorkflowGraph, theirs: WorkflowGraph],
  onConflict: (place: Place) => void,
) {
  const [base, mine, theirs] = sides
  const changed = changedKinds(mine, theirs)
  const labels = new Map<string, string | null | undefined>()
  const steps = sides.map(stepsOf)
  for (const id of changed) {
    const [was, own, other] = steps.map((each) => each.get(id)?.label)
    const options = { onConflict: () => onConflict(['nodes', id, 'label']) }
    labels.set(id, mergeChanges(was, own, other, options))
  }
  const label = mergeChanges(base.trigger.label, mine.trigger.label, theirs.trigger.label, {
    onConflict: () => onConflict(['trigger', 'label']),
  })
  const withLabels = (graph: WorkflowGraph): WorkflowGraph => ({
    ...graph,
    trigger: { ...graph.trigger, label },
    nodes: graph.nodes.map((node) =>
      changed.has(node.id) ? { ...node, label: labels.get(node.id) } : node,
    ),
  })
  return [withLabels(base), withLabels(mine), withLabels(theirs)] as const
}

/** The steps that are of one kind here and of another there. */
function changedKinds(mine: WorkflowGraph, theirs: WorkflowGraph): ReadonlySet<string> {
  const others = stepsOf(theirs)
  return new Set(
    mine.nodes
      .filter(({ id, type }) => (others.get(id)?.type ?? type) !== type)
      .map(({ id }) => id),
  )
}

/** Tells the steps that are in none but the former graphs. What led nowhere before is left to its author. */
function goneFrom(
  graph: WorkflowGraph,
  former: readonly WorkflowGraph[],
  theirs: WorkflowGraph,
): (id: string) => boolean {
  const [steps, others] = [stepsOf(graph), stepsOf(theirs)]
  const known = new Set(former.flatMap(({ nodes }) => nodes.map(({ id }) => id)))
  const lost = new Set(
    workflowGraphConnections(theirs)
      .map(({ target }) => target)
      .filter((id) => !others.has(id)),
  )
  return (id) => known.has(id) && !steps.has(id) && !lost.has(id)
}

/** Empty where there is no text. */
function textAt({ nodes, ...parts }: WorkflowGraph, place: Place): string {
  const steps = Object.fromEntries(nodes.map((node) => [node.id, node]))
  const graph: unknown = { ...parts, nodes: steps }
  const valueOf = (value: unknown, member: string) => (isRecord(value) ? value[member] : undefined)
  return textOf(place.reduce(valueOf, graph)) ?? ''
}

const titleOfStep = (node: WorkflowNode | undefined, id: string) =>
  `“${node ? workflowNodeTitle(node) : id}”`

function nameOfPlace([part = '', ...members]: Place, graph: WorkflowGraph): string {
  const [id = '', ...fields] = part === 'nodes' ? members : [part, part, ...members]
  const field = FIELD_NAMES[fields.findLast((member) => Object.hasOwn(FIELD_NAMES, member)) ?? '']
  if (part === 'trigger') return `${field} of “${workflowTriggerTitle(graph.trigger)}”`
  if (part !== 'nodes') return field ?? 'the draft'
  const step = titleOfStep(stepsOf(graph).get(id), id)
  return field ? `${field} of ${step}` : step
}
