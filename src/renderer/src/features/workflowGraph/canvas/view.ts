import { getViewportForBounds, type Viewport } from '@xyflow/react'
import { type Drawing, isStart, type PlacedCard } from './drawing'
import { CARD } from './layout'

export interface Size {
  width: number
  height: number
}

/** The smallest zoom at which steps are read, and what stays free around them then. */
const READING = 0.75
const MARGIN = 20

/** What the buttons that zoom take at the lower right, with the space around them. */
export const BUTTONS: Size = { width: 54, height: 110 }

/** The library takes shares of the canvas; here they are shares of what is shown. */
const padding = (share: number) => `${(50 * share) / (1 + share)}%` as const

export function viewOfAll({ cards }: Drawing, { width, height }: Size, minZoom: number): Viewport {
  return getViewportForBounds(boundsOf(cards), width, height, minZoom, 1, padding(0.2))
}

/** A step and as many of those around it as can be read beside it, the nearest first. */
export function viewOfStep(id: string, drawing: Drawing, size: Size): Viewport {
  const { cards, routes } = drawing
  const shown = cards.filter(({ step }) => step.id === id)
  if (shown.length === 0) return viewOfAll(drawing, size, 0.65)
  const seen = new Set(shown)
  for (const card of shown) {
    const after = routes.filter(({ from }) => from === card).map(({ to }) => to)
    const before = routes.filter(({ to }) => to === card).map(({ from }) => from)
    // What starts the workflow belongs to its first step; otherwise it matters where a step leads.
    const isEntry = before.some(({ step }) => isStart(step))
    for (const other of isEntry ? [...before, ...after] : [...after, ...before]) {
      if (seen.has(other)) continue
      seen.add(other)
      const { width, height } = boundsOf([...shown, other])
      if (
        width * READING <= size.width - 2 * MARGIN &&
        height * READING <= size.height - 2 * MARGIN
      )
        shown.push(other)
    }
  }
  // Where there is no room for a second card, its routes say more than larger letters.
  const largest = shown.length === 1 && cards.length > 1 ? READING : 1
  const bounds = boundsOf(shown)
  const { width, height } = size
  const view = getViewportForBounds(bounds, width, height, READING, largest, padding(0.35))
  return besideButtons(view, bounds, size)
}

/** Moves cards that the buttons would cover to the left, as far as there is room. */
function besideButtons(view: Viewport, bounds: Bounds, { width, height }: Size): Viewport {
  const { x, y, zoom } = view
  const left = x + bounds.x * zoom
  const covered = left + bounds.width * zoom - (width - BUTTONS.width)
  const isAbove = y + (bounds.y + bounds.height) * zoom <= height - BUTTONS.height
  if (isAbove || covered <= 0) return view
  return { x: x - Math.min(covered, Math.max(0, left - MARGIN / 2)), y, zoom }
}

type Bounds = ReturnType<typeof boundsOf>

function boundsOf(cards: PlacedCard[]) {
  const x = Math.min(...cards.map((card) => card.x))
  const y = Math.min(...cards.map((card) => card.y))
  const width = Math.max(...cards.map((card) => card.x)) + CARD.width - x
  return { x, y, width, height: Math.max(...cards.map((card) => card.y)) + CARD.height - y }
}

/** The card that an arrow key leads to: along a route, or up and down within a column. */
export function neighbour(id: string, key: string, { cards, routes }: Drawing): string | undefined {
  const card = cards.find(({ step }) => step.id === id)
  if (!card) return undefined
  const ways: Partial<Record<string, () => PlacedCard[]>> = {
    ArrowRight: () =>
      routes.filter(({ from, to }) => from === card && to.x > card.x).map(({ to }) => to),
    ArrowLeft: () =>
      routes.filter(({ from, to }) => to === card && from.x < card.x).map(({ from }) => from),
    ArrowDown: () => cards.filter(({ x, y }) => x === card.x && y > card.y),
    ArrowUp: () => cards.filter(({ x, y }) => x === card.x && y < card.y),
  }
  const distance = ({ y }: PlacedCard) => Math.abs(y - card.y)
  return ways[key]?.().toSorted((a, b) => distance(a) - distance(b))[0]?.step.id
}
