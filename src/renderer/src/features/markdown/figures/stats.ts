/*
 * Builds a row of one to four tiles, or one tile alone, from `stat` elements; both use the same
 * tile builder, so a tile without a label or value makes either result undefined.
 */
import type { Element } from 'hast'
import { attribute, box, childrenOf, complete, textOf } from './build'

const TRENDS: Record<string, string> = { up: 'cb-trend-up', down: 'cb-trend-down' }

function buildTile(stat: Element): Element | undefined {
  const label = attribute(stat, 'label')
  const value = textOf(stat)
  if (!label || !value) return undefined
  const delta = attribute(stat, 'delta')
  // A missing trend counts as neutral, and the trend shows only where there is a delta.
  const trend = TRENDS[attribute(stat, 'trend') ?? ''] ?? 'cb-trend-neutral'
  return box('div', 'cb-stat', [
    box('span', 'cb-stat-value', [value]),
    box('span', 'cb-stat-label', [label]),
    delta && box('span', `cb-stat-delta ${trend}`, [delta]),
  ])
}

export function buildStatRow(row: Element): Element | undefined {
  const tiles = complete(childrenOf(row, 'stat').map(buildTile)) ?? []
  return tiles.length > 0 && tiles.length <= 4
    ? box('div', 'cb-block cb-statrow', tiles)
    : undefined
}

export function buildStat(stat: Element): Element | undefined {
  const tile = buildTile(stat)
  return tile && box('div', 'cb-block cb-statrow cb-statrow--single', [tile])
}
