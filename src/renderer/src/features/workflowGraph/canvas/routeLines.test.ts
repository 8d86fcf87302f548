/*
 * Draws two sample graphs and 200 generated ones of 4 to 63 steps, then checks that no line
 * crosses a card and no two labels lie too close. Paths are reduced to their corner points, and
 * each stretch between two of them is compared with each card.
 */
import { expect, test } from 'vitest'
import { drawGraph } from './drawing'
import { CARD, type Place } from './layout'
import { claims, manySteps, report } from './testing/samples'

/** The corners of a line; what rounds them lies inside. */
const corners = (path: string): Place[] =>
  [...path.replace(/m.*/, '').matchAll(/[MLQ](\S+) ([-.\d]+)/g)].map(([, x, y]) => ({
    x: Number(x),
    y: Number(y),
  }))

/**
 * Touching isn't crossing: a line may end at a card's side or run along its edge. Each stretch is
 * taken as the box around its two ends, which is exact for level and upright ones.
 */
const runsThrough = (card: Place, points: Place[]) =>
  points.some((b, n) => {
    // The first point has none before it and is paired with itself.
    const a = points[n - 1] ?? b
    const isBeside = Math.max(a.x, b.x) <= card.x || Math.min(a.x, b.x) >= card.x + CARD.width
    return !isBeside && Math.max(a.y, b.y) > card.y && Math.min(a.y, b.y) < card.y + CARD.height
  })

test('no route runs through a card, and no label covers another', () => {
  const graphs = [
    report,
    claims,
    ...Array.from({ length: 200 }, (_, n) => manySteps(4 + (n % 60), n + 1)),
  ]
  for (const graph of graphs) {
    const { cards, routes } = drawGraph(graph)
    const crossed = routes.flatMap(({ id, path }) => {
      const points = corners(path)
      return cards
        .filter((card) => runsThrough(card, points))
        .map(({ step }) => `${id} through ${step.id}`)
    })
    const labels = routes.filter(({ texts }) => texts.length > 0).map(({ label }) => label)
    // Each label is compared only with earlier ones, so a pair is reported once. Two collide when
    // they are less than 90 apart across and less than 20 down.
    const covered = labels.filter((a, n) =>
      labels.slice(0, n).some((b) => Math.abs(a.x - b.x) < 90 && Math.abs(a.y - b.y) < 20),
    )
    // The name stands on both sides so that a failure tells which graph it was.
    expect({ graph: graph.name, crossed, covered }).toEqual({
      graph: graph.name,
      crossed: [],
      covered: [],
    })
  }
})
