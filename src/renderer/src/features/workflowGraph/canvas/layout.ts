/*
 * Gives each step a column by its longest way from the trigger and spreads the steps of a column
 * evenly around y = 0. Routes that close a loop are left out first, because the ranking handles a
 * step only after all steps before it, and in a loop that moment never comes. Steps the trigger
 * can't reach are ranked too, then moved to the right of the others.
 */
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import { type WorkflowConnection, workflowGraphConnections } from '../connections'

export interface Place {
  x: number
  y: number
}

export const CARD = { width: 288, height: 164 }
export const COLUMN = 512
const ROW = 220

/** Where each card stands: a column for each rank, each column centred on y = 0. */
export function layoutWorkflowGraph(
  graph: WorkflowGraph,
  connections: WorkflowConnection[] = workflowGraphConnections(graph),
): Map<string, Place> {
  const trigger = graph.trigger.id
  // The set drops duplicate ids and keeps the trigger first, so the search for loops starts there.
  const ids = [...new Set([trigger, ...graph.nodes.map(({ id }) => id)])]
  // Each known id gets a list, even if it stays empty. Connections with an unknown source or
  // target are dropped when the lists are filled.
  const routesFrom = new Map(ids.map((id): [string, string[]] => [id, []]))
  for (const { source, target } of connections)
    if (routesFrom.has(target)) routesFrom.get(source)?.push(target)

  const onward = withoutLoops(ids, routesFrom)
  const ranks = rank(ids, trigger, onward)

  // What nothing leads to stands two columns to the right of the rest.
  const reached = new Set([trigger])
  // A set that grows during its own loop also yields the new entries, so this walks on until no
  // new card turns up. Loops end it too, as a card is added once.
  for (const id of reached) for (const target of routesFrom.get(id) ?? []) reached.add(target)
  const last = Math.max(...[...reached].map((id) => ranks.get(id) ?? 0))
  const columns = new Map<number, string[]>()
  for (const id of ids) {
    // If the last reached column is 4, an unreached card of rank 0 goes to column 6 and one of
    // rank 1 to column 7.
    const column = (ranks.get(id) ?? 0) + (reached.has(id) ? 0 : last + 2)
    columns.set(column, [...(columns.get(column) ?? []), id])
  }
  // Two cards in a column get y = -110 and 110; three get -220, 0 and 220.
  return new Map(
    [...columns].flatMap(([column, cards]) =>
      cards.map((id, n): [string, Place] => [
        id,
        { x: column * COLUMN, y: (n - (cards.length - 1) / 2) * ROW },
      ]),
    ),
  )
}

/** Leaves out the routes that lead back to a card on the way to their own. */
function withoutLoops(ids: string[], routesFrom: Map<string, string[]>) {
  const onward = new Map<string, string[]>()
  const path = new Set<string>()
  const visit = (id: string) => {
    if (onward.has(id)) return
    const targets: string[] = []
    // Entered before its targets are visited, so a card met again by another way isn't walked
    // twice.
    onward.set(id, targets)
    path.add(id)
    for (const target of routesFrom.get(id) ?? []) {
      // `path` holds the cards between the start of this walk and the current one. In a → b → c →
      // b, the route from c back to b is skipped; a route from a card to itself is too.
      if (path.has(target)) continue
      targets.push(target)
      visit(target)
    }
    path.delete(id)
  }
  ids.forEach(visit)
  return onward
}

/** The longest way from the trigger counts. */
function rank(ids: string[], trigger: string, onward: Map<string, string[]>) {
  const waitsFor = new Map<string, number>()
  for (const target of [...onward.values()].flat())
    waitsFor.set(target, (waitsFor.get(target) ?? 0) + 1)
  const ranks = new Map([[trigger, 0]])
  // Cards that no onward route leads to can be ranked at once. The loop below also takes those
  // pushed to the queue while it runs.
  const queue = ids.filter((id) => !waitsFor.has(id))
  for (const id of queue) {
    const next = (ranks.get(id) ?? 0) + 1
    for (const target of onward.get(id) ?? []) {
      // If the trigger leads to b both directly and through a, b first gets rank 1 and then 2.
      ranks.set(target, Math.max(next, ranks.get(target) ?? 0))
      const left = (waitsFor.get(target) ?? 0) - 1
      waitsFor.set(target, left)
      // A card joins the queue once its last incoming route is counted, so its rank is final
      // before it is passed on.
      if (left === 0) queue.push(target)
    }
  }
  return ranks
}
