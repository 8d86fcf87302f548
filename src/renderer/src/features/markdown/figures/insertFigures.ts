import type { Element, Nodes } from 'hast'
import { buildBars } from './bars'
import { attribute, box, childrenOf, complete, isTag, textOf } from './build'
import { buildDumbbell, buildRatio } from './comparisons'
import { buildDateCard, buildTimeline } from './dates'
import { buildDonut } from './donut'
import { buildNote, joinNotes } from './notes'

const BUILDERS: Record<string, (element: Element) => Element | undefined> = {
  statrow: buildStatRow,
  stat: buildStat,
  bars: buildBars,
  dumbbell: buildDumbbell,
  ratio: buildRatio,
  datecard: buildDateCard,
  timeline: buildTimeline,
  note: buildNote,
  donut: buildDonut,
}

/** What fails in these stays text: their parts would say something else alone. */
const WHOLE_OR_NOTHING = new Set(['statrow', 'note'])

/**
 * Puts the figures in that an agent wrote as tags. This is the last step, after sanitising: all markup is
 * built here and filled with text and computed numbers only.
 */
export function insertFigures(tree: Nodes): void {
  if (!('children' in tree)) return
  const children: Nodes[] = tree.children
  const blocks = children.flatMap((node): Nodes[] =>
    isParagraphOfFigures(node) ? node.children : [node],
  )
  children.splice(0, children.length, ...joinNotes(blocks).map(insertFigure))
}

/** Tags that stand on one line are read as a paragraph, which a figure has no place in. */
const isParagraphOfFigures = (node: Nodes): node is Element =>
  isTag(node, 'p') &&
  node.children.some(isFigure) &&
  node.children.every((child) => isFigure(child) || (child.type === 'text' && !child.value.trim()))

const isFigure = (node: Nodes): boolean =>
  node.type === 'element' && BUILDERS[node.tagName] !== undefined

function insertFigure(node: Nodes): Nodes {
  const tagName = node.type === 'element' ? node.tagName : ''
  const figure = node.type === 'element' && BUILDERS[tagName]?.(node)
  if (figure) return figure
  if (!WHOLE_OR_NOTHING.has(tagName)) insertFigures(node)
  return node
}

const TRENDS: Record<string, string> = { up: 'cb-trend-up', down: 'cb-trend-down' }

function buildTile(stat: Element): Element | undefined {
  const label = attribute(stat, 'label')
  const value = textOf(stat)
  if (!label || !value) return undefined
  const delta = attribute(stat, 'delta')
  const trend = TRENDS[attribute(stat, 'trend') ?? ''] ?? 'cb-trend-neutral'
  return box('div', 'cb-stat', [
    box('span', 'cb-stat-value', [value]),
    box('span', 'cb-stat-label', [label]),
    delta && box('span', `cb-stat-delta ${trend}`, [delta]),
  ])
}

function buildStatRow(row: Element): Element | undefined {
  const tiles = complete(childrenOf(row, 'stat').map(buildTile)) ?? []
  return tiles.length > 0 && tiles.length <= 4
    ? box('div', 'cb-block cb-statrow', tiles)
    : undefined
}

function buildStat(stat: Element): Element | undefined {
  const tile = buildTile(stat)
  return tile && box('div', 'cb-block cb-statrow cb-statrow--single', [tile])
}
