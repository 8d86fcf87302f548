import { CARD, COLUMN, type Place } from './layout'

export interface RouteEnds {
  from: Place
  to: Place
  /** What stands on it, one below the other. */
  texts: string[]
}

export interface RouteLine {
  path: string
  label: Place
}

/** Between a card and whatever passes it, and between lines that run side by side. */
const OFFSET = 28
const PITCH = 12
const LABEL = 24
const RADIUS = 12
const ARROW = 6

/** A line leaves at `leaves`, turns at `turn` to the height of its lane, and at `end` to that of its arrival. */
interface Line<Route extends RouteEnds = RouteEnds> {
  route: Route
  from: Place
  to: Place
  texts: string[]
  /** Back to an earlier card, or to the card itself. */
  isBack: boolean
  /** Cards stand between its ends, which it passes on its lane. */
  passes: boolean
  leaves: number
  lane: number
  arrives: number
  turn: number
  end: number
}

/**
 * Stepped lines from the right of one card to the left of another, none through a card. What leaves a
 * card together parts before the labels, and what reaches one together arrives side by side.
 */
export function drawRoutes<Route extends RouteEnds>(
  cards: Place[],
  routes: Route[],
): (Route & RouteLine)[] {
  const lines = routes.map((route): Line<Route> => {
    const { from, to, texts } = route
    const isBack = to.x <= from.x
    const [leaves, arrives] = [middle(from), middle(to)]
    const passes = isBack || to.x > from.x + COLUMN
    const ways = { isBack, passes, leaves, arrives, lane: arrives, turn: 0, end: 0 }
    return { route, from, to, texts, ...ways }
  })
  chooseLanes(lines, cards)
  chooseTurns(lines)
  chooseArrivals(lines)
  return lines.map((line) => ({ ...line.route, ...draw(line) }))
}

const middle = (card: Place) => card.y + CARD.height / 2

/** Short routes first: they stay near their cards, and long ones run around them. */
function chooseLanes(lines: Line[], cards: Place[]) {
  const columns = groupBy(cards, ({ x }) => x).map((column) => ({
    x: column[0]?.x ?? 0,
    heights: column.map(middle),
  }))
  const taken: { first: number; last: number; y: number; room: number }[] = []
  const length = ({ from, to }: Line) => Math.abs(to.x - from.x)
  for (const line of lines
    .filter(({ passes }) => passes)
    .toSorted((a, b) => length(a) - length(b))) {
    const { from, to, texts, isBack, leaves, arrives } = line
    const first = Math.min(from.x, to.x)
    const last = Math.max(from.x, to.x)
    const room = Math.max(PITCH, (texts.length * LABEL) / 2)
    const beside = CARD.height / 2 + Math.max(OFFSET, room + 4)
    const blocked = columns.flatMap(({ x, heights }): Range[] => {
      if (isBack ? x >= first && x <= last : x > first && x < last)
        return heights.map((y) => [y - beside, y + beside])
      // What the neighbours send off runs here at first.
      return x === from.x
        ? heights.flatMap((y) => (y === leaves ? [] : [[y - PITCH, y + PITCH]]))
        : []
    })
    for (const other of taken)
      if (other.first <= last && other.last >= first)
        blocked.push([other.y - other.room - room, other.y + other.room + room])
    // If nothing else decides, loops run above the cards, and what skips a step below them.
    const detour = (y: number) =>
      Math.abs(y - leaves) +
      Math.abs(y - arrives) +
      (isBack === y > leaves ? 1 : 0) +
      (y === arrives ? 0 : 0.5)
    line.lane = freeHeights(blocked, [arrives, leaves]).reduce((a, b) =>
      detour(b) < detour(a) ? b : a,
    )
    // A loop has a way out of its own, beside the next steps.
    if (isBack) line.leaves += Math.sign(line.lane - leaves) * LABEL
    taken.push({ first, last, y: line.lane, room })
  }
}

type Range = [from: number, to: number]

/** Those of the wanted heights that are free, and the edges of whatever is in the way. */
function freeHeights(blocked: Range[], wanted: number[]) {
  const merged: Range[] = []
  for (const [from, to] of blocked.toSorted(([a], [b]) => a - b)) {
    const last = merged.at(-1)
    if (last && from < last[1]) last[1] = Math.max(last[1], to)
    else merged.push([from, to])
  }
  const isFree = (y: number) => !merged.some(([from, to]) => from < y && y < to)
  return [...wanted.filter(isFree), ...merged.flat()]
}

interface Vertical {
  /** Verticals of one place are moved apart if they would lie on each other. */
  place: string
  order: number
  /** What leaves a card in one direction is one vertical. */
  trunk: string
  heights: Range
  move(by: number): void
}

/**
 * Between two columns, from left to right: what comes from afar, loops that leave, the next steps. Loops
 * that arrive keep to the right end.
 */
function chooseTurns(lines: Line[]) {
  const verticals = lines.flatMap((line, n): Vertical[] => {
    const { from, to, isBack, passes, leaves, lane, arrives } = line
    line.turn = from.x + CARD.width + OFFSET
    line.end = isBack ? to.x - OFFSET : to.x - COLUMN + CARD.width + OFFSET
    const leaving: Vertical = {
      place: `after ${from.x}`,
      order: isBack ? 1 : 2,
      trunk: `${from.y} ${isBack && Math.sign(lane - leaves)}`,
      heights: [leaves, lane],
      move: (by) => (line.turn += by),
    }
    const arriving: Vertical = {
      place: isBack ? `before ${to.x}` : `after ${to.x - COLUMN}`,
      order: 0,
      trunk: `${n}`,
      heights: [lane, arrives],
      move: (by) => (line.end += isBack ? -by : by),
    }
    return [leaving, ...(passes ? [arriving] : [])].filter(({ heights: [a, b] }) => a !== b)
  })
  for (const neighbours of groupBy(verticals, ({ place }) => place)) {
    const trunks = groupBy(neighbours, ({ trunk }) => trunk).map((parts) => {
      const heights = parts.flatMap((part) => part.heights)
      const [top, bottom] = [Math.min(...heights) - RADIUS, Math.max(...heights) + RADIUS]
      return { parts, top, bottom, order: parts[0]?.order ?? 0, track: 0 }
    })
    trunks.sort((a, b) => a.order - b.order || a.bottom - a.top - (b.bottom - b.top))
    trunks.forEach((trunk, n) => {
      const beside = trunks
        .slice(0, n)
        .filter(({ top, bottom }) => top < trunk.bottom && bottom > trunk.top)
      trunk.track = Math.max(-1, ...beside.map(({ track }) => track)) + 1
      // There is room for no more between two columns.
      for (const part of trunk.parts) part.move(Math.min(trunk.track, 12) * PITCH)
    })
  }
}

/** A straight route reaches the middle of its card; the others arrive above and below it. */
function chooseArrivals(lines: Line[]) {
  for (const arriving of groupBy(lines, ({ to }) => to)) {
    const heights = arriving.map((line) => {
      const side = Math.sign((line.passes ? line.lane : line.leaves) - line.arrives)
      // Whoever turns next to the card arrives farthest from its middle: so no line crosses another here.
      return { line, side, order: side * (line.passes ? line.end : line.turn) }
    })
    heights.sort((a, b) => a.side - b.side || a.order - b.order)
    const straight = heights.findIndex(({ side }) => side === 0)
    const centre = straight < 0 ? (heights.length - 1) / 2 : straight
    const pitch = Math.min(LABEL, (CARD.height - 2 * OFFSET) / heights.length)
    heights.forEach(({ line }, n) => (line.arrives += (n - centre) * pitch))
  }
}

function draw({ from, to, isBack, passes, leaves, lane, arrives, turn, end }: Line): RouteLine {
  const start = { x: from.x + CARD.width, y: leaves }
  const tip = { x: to.x - 3, y: arrives }
  const way = passes
    ? [
        { x: turn, y: leaves },
        { x: turn, y: lane },
        { x: end, y: lane },
        { x: end, y: arrives },
      ]
    : [
        { x: turn, y: leaves },
        { x: turn, y: arrives },
      ]
  const path = `${rounded([start, ...way, tip])}m-${ARROW} -5l${ARROW} 5l-${ARROW} 5`
  // Labels stand before the next column, where each route runs alone; those of a loop at its own card.
  const height = passes ? lane : arrives
  if (isBack) return { path, label: { x: from.x + CARD.width / 2, y: height } }
  const begin = height === leaves ? start.x : turn
  return { path, label: { x: (begin + from.x + COLUMN - ARROW) / 2, y: height } }
}

function rounded(points: Place[]) {
  const corners = points.filter(({ x, y }, n) => x !== points[n - 1]?.x || y !== points[n - 1]?.y)
  const towards = (from: Place, to: Place) => {
    const length = Math.hypot(to.x - from.x, to.y - from.y)
    const part = Math.min(RADIUS, length / 2) / length
    return `${from.x + (to.x - from.x) * part} ${from.y + (to.y - from.y) * part}`
  }
  return corners
    .map((corner, n) => {
      const [before, after] = [corners[n - 1], corners[n + 1]]
      const here = `${corner.x} ${corner.y}`
      if (!before) return `M${here}`
      return after ? `L${towards(corner, before)}Q${here} ${towards(corner, after)}` : `L${here}`
    })
    .join('')
}

function groupBy<Item, Key>(items: Iterable<Item>, keyOf: (item: Item) => Key): Item[][] {
  const groups = new Map<Key, Item[]>()
  for (const item of items) {
    const key = keyOf(item)
    const group = groups.get(key)
    if (group) group.push(item)
    else groups.set(key, [item])
  }
  return [...groups.values()]
}
