/*
 * Turns a workflow graph into cards and routes with positions, then into the nodes and edges that
 * React Flow takes. `drawGraph` joins the steps with their places from the layout, merges
 * connections that share both ends and has the lines drawn between the cards. `toFlow` adds sizes,
 * handles and the spoken text on where each card leads. Routes refer to the card objects
 * themselves, and `toFlow` relies on finding the same objects in both lists.
 */
import { type Edge, type Node, type NodeHandle, Position } from '@xyflow/react'
import {
  isAgentNode,
  isEndNode,
  isReviewNode,
  type WorkflowGraph,
  type WorkflowNode,
} from '@renderer/services/loomwell/workflows/graph'
import { workflowGraphConnections } from '../connections'
import {
  workflowNodeIntent,
  workflowNodeTitle,
  workflowTriggerIntent,
  workflowTriggerTitle,
} from '../titles'
import { CARD, layoutWorkflowGraph, type Place } from './layout'
import { drawRoutes, type RouteLine } from './routeLines'

export type StepKind = 'schedule' | 'webhook' | 'agent' | 'review' | 'end' | 'other'

/** What a card shows of the trigger or of a node. */
export interface WorkflowStep {
  id: string
  kind: StepKind
  title: string
  intent: string
}

export interface PlacedCard extends Place {
  step: WorkflowStep
}

interface PlacedRoute extends RouteLine {
  id: string
  from: PlacedCard
  to: PlacedCard
  /**
   * The labels of all merged connections, in their order; empty if none has a label.
   */
  texts: string[]
}

export interface Drawing {
  /** In reading order: Tab and screen readers follow it. */
  cards: PlacedCard[]
  routes: PlacedRoute[]
}

export const isStart = ({ kind }: WorkflowStep): boolean =>
  kind === 'schedule' || kind === 'webhook'

/**
 * A node of a type that none of the checks knows is still drawn, as "other".
 */
function kindOf(node: WorkflowNode): StepKind {
  if (isAgentNode(node)) return 'agent'
  if (isReviewNode(node)) return 'review'
  return isEndNode(node) ? 'end' : 'other'
}

/**
 * The trigger comes first, so it keeps its card if a node has the same id. Any trigger type but
 * "webhook" is shown as a schedule.
 */
const stepsOf = ({ trigger, nodes }: WorkflowGraph): WorkflowStep[] => [
  {
    id: trigger.id,
    kind: trigger.type === 'webhook' ? 'webhook' : 'schedule',
    title: workflowTriggerTitle(trigger),
    intent: workflowTriggerIntent(trigger),
  },
  ...nodes.map((node) => ({
    id: node.id,
    kind: kindOf(node),
    title: workflowNodeTitle(node),
    intent: workflowNodeIntent(node),
  })),
]

/** Where everything stands. Routes with the same ends are one line, with all their labels. */
export function drawGraph(graph: WorkflowGraph): Drawing {
  const connections = workflowGraphConnections(graph)
  const places = layoutWorkflowGraph(graph, connections)
  const cards = new Map<string, PlacedCard>()
  for (const step of stepsOf(graph)) {
    const place = places.get(step.id)
    // The first step with an id wins. The layout also places each id once, so a duplicate would
    // otherwise replace the card's content.
    if (place && !cards.has(step.id)) cards.set(step.id, { ...place, step })
  }
  const routes = new Map<string, Omit<PlacedRoute, keyof RouteLine>>()
  for (const { id, source, target, label } of connections) {
    const [from, to] = [cards.get(source), cards.get(target)]
    // A connection to or from a step without a card has no end to draw to and is left out.
    if (!from || !to) continue
    // JSON keeps the two ids apart whatever they contain; joined by a comma, "a" to "b,c" and
    // "a,b" to "c" would be the same key.
    const ends = JSON.stringify([source, target])
    // The first connection gives the route its id. Two from "approve" to "send", labelled "Yes"
    // and "Later", become one route with both texts.
    const route = routes.get(ends) ?? { id, from, to, texts: [] }
    if (label) route.texts.push(label)
    routes.set(ends, route)
  }
  // Column by column from the left, and from top to bottom within each.
  const inOrder = [...cards.values()].toSorted((a, b) => a.x - b.x || a.y - b.y)
  return { cards: inOrder, routes: drawRoutes(inOrder, [...routes.values()]) }
}

/** In the middle of a card's sides. Said in advance: else the routes wait until the cards are measured. */
const side = { y: CARD.height / 2, width: 1, height: 1 }
const handles: NodeHandle[] = [
  { ...side, type: 'target', position: Position.Left, x: 0 },
  { ...side, type: 'source', position: Position.Right, x: CARD.width },
]

export type CardNode = Node<{ step: WorkflowStep; leadsTo: string }>
export type RouteEdge = Edge<{ route: PlacedRoute }>

/** The drawing as the library takes it. What changes during a run isn't in here: see `CanvasStates`. */
export function toFlow({ cards, routes }: Drawing) {
  const leadsTo = new Map<PlacedCard, string>()
  for (const { from, to, texts } of routes) {
    const before = leadsTo.get(from)
    // A route labelled "Yes" to "Send" and one labelled "No" to "Skip" give "Yes: Send; No: Skip".
    // Without a label only the title is said.
    leadsTo.set(from, `${before ? `${before}; ` : ''}${[...texts, to.step.title].join(': ')}`)
  }
  const nodes = cards.map((card): CardNode => {
    const { step, x, y } = card
    const attributes = {
      ariaRole: 'listitem',
      domAttributes: { 'aria-roledescription': undefined },
    } as const
    const data = { step, leadsTo: leadsTo.get(card) ?? '' }
    // `CARD` adds a width of 288 and a height of 164, which the handle positions are derived from.
    return { id: step.id, type: 'card', position: { x, y }, ...CARD, handles, ...attributes, data }
  })
  const edges = routes.map((route): RouteEdge => {
    const { id, from, to } = route
    return { id, type: 'route', source: from.step.id, target: to.step.id, data: { route } }
  })
  return { nodes, edges }
}
