import {
  workflowNodeTitle,
  workflowTriggerTitle,
  withoutRoutes,
} from '@renderer/features/workflowGraph'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import { mergeChanges, type Place } from '@renderer/services/drafts/mergeChanges'
import {
  isAgentNode,
  type WorkflowGraph,
  type WorkflowNode,
} from '@renderer/services/loomwell/workflows/graph'

export interface MergedGraph {
  graph: WorkflowGraph
  /** What both have changed, as people call it: the person's version stands there. */
  conflicts: string[]
}

/** By the last member that leads there. */
const FIELD_NAMES: Record<string, string> = {
  name: 'the name',
  label: 'Label',
  type: 'the kind',
  cadence: 'Cadence',
  instructions: 'Instructions',
  profile: 'Sub-agent Profile',
  capabilities: 'Tools and MCPs',
  scope: 'Allowed Spaces',
  question: 'Review question',
  response_mode: 'Response',
  outcome: 'Outcome',
}

/**
 * Joins the edits of a person with what the Builder or a colleague has done to the draft meanwhile, by step and
 * field: an edited word never undoes new routes.
 */
export function mergeGraphs(
  base: WorkflowGraph,
  mine: WorkflowGraph,
  theirs: WorkflowGraph,
): MergedGraph {
  const kinds = kindsOf(theirs)
  const changedKinds = new Set(
    [...kindsOf(mine)].filter(([id, kind]) => (kinds.get(id) ?? kind) !== kind).map(([id]) => id),
  )
  const own = withRestoredRoutes(base, mine, theirs)
  const conflicts = new Set<string>()
  const merged = mergeChanges(base, own, theirs, {
    // A step that became another has no use for the fields of the former one.
    isWhole: ([part, id]) =>
      id === 'cadence' || changedKinds.has(part === 'trigger' ? mine.trigger.id : (id ?? '')),
    onConflict: (place) => conflicts.add(nameOfPlace(place, mine)),
  })
  const ids = new Set(merged.nodes.map(({ id }) => id))
  return {
    graph: {
      ...merged,
      nodes: merged.nodes.map((node) => withoutRoutes(asItsProfile(node), (to) => !ids.has(to))),
    },
    conflicts: [...conflicts],
  }
}

const kindsOf = ({ trigger, nodes }: WorkflowGraph) =>
  new Map([trigger, ...nodes].map(({ id, type }) => [id, type]))

/**
 * A step that the person has deleted and somebody else has changed stays. Then the routes to it, which went
 * with it, are wanted again.
 */
function withRestoredRoutes(base: WorkflowGraph, mine: WorkflowGraph, theirs: WorkflowGraph) {
  const before = new Map(base.nodes.map((node) => [node.id, node]))
  const own = new Set(mine.nodes.map(({ id }) => id))
  const returning = new Set(
    theirs.nodes
      .filter((node) => before.has(node.id) && !own.has(node.id))
      .filter((node) => !hasSameContent(node, before.get(node.id)))
      .map(({ id }) => id),
  )
  if (returning.size === 0) return mine
  const nodes = mine.nodes.map((node) => {
    const was = before.get(node.id)
    if (!was) return node
    const without = withoutRoutes(was, (to) => returning.has(to))
    return mergeChanges<WorkflowNode>(without, node, was)
  })
  return { ...mine, nodes }
}

/** An agent with a profile has its capabilities from there. */
function asItsProfile(node: WorkflowNode): WorkflowNode {
  if (!isAgentNode(node) || !node.agent.profile || !node.agent.capabilities) return node
  const { capabilities: _own, ...agent } = node.agent
  return { ...node, agent }
}

function nameOfPlace(place: Place, { trigger, nodes }: WorkflowGraph): string {
  const [part, id] = place
  const field = place.findLast((member) => Object.hasOwn(FIELD_NAMES, member))
  if (part === 'name') return FIELD_NAMES.name ?? ''
  const node = nodes.find((each) => each.id === id)
  const step = node ? workflowNodeTitle(node) : workflowTriggerTitle(trigger)
  return field ? `${FIELD_NAMES[field]} of “${step}”` : `“${step}”`
}
