/*
 * Builds a bar chart: each `bar` is read into a row of numbers kept beside their written form, the
 * rows are checked against one another, and only then is markup built. A row that can't be read or
 * doesn't match the others makes the whole result undefined. All rows share one maximum, so widths
 * compare across the chart. Series past the colour limit are added up into one, in the legend and
 * in the rows alike.
 */
import type { Element } from 'hast'
import { attribute, box, childrenOf, complete, textOf, unitOf } from './build'
import { formatNumber, parseNumber, percentageOf, sum } from './numbers'

/** More series than these are summed up. */
const COLOURS = 4

interface Value {
  number: number
  shown: string
}
interface Row {
  label: string
  values: Value[]
}

/**
 * `at` counts from 0: 3 gives `cb-series-4`, and 4 gives `cb-series-other`.
 */
export const seriesClass = (at: number): string =>
  at < COLOURS ? `cb-series-${at + 1}` : 'cb-series-other'

export const legendItem = (swatch: string, name?: string): Element =>
  box('span', 'cb-legend-item', [box('span', `cb-legend-swatch ${swatch}`), name])

function readValue(shown: string): Value | undefined {
  const number = parseNumber(shown)
  return number === undefined ? undefined : { number, shown: shown.trim() }
}

function readRow(bar: Element): (Row & { isSeries: boolean }) | undefined {
  const label = textOf(bar)
  const value = attribute(bar, 'value')
  const list = attribute(bar, 'values')
  // A bar needs exactly one of `value` and `values`; with both or neither it is refused.
  if (!label || (value === undefined) === (list === undefined)) return undefined
  const isSeries = list !== undefined
  // In `values` a comma separates, so "1,200" is 1 and 200 there, while in `value` it is 1200. The
  // empty part after the last comma of "1,2," is no number and fails the row.
  const values = complete((list?.split(',') ?? [value ?? '']).map(readValue))
  // `values` with a single number is refused too.
  return values && (!isSeries || values.length > 1) ? { label, values, isSeries } : undefined
}

function sumUpTheRest(values: readonly Value[]): Value[] {
  if (values.length <= COLOURS) return [...values]
  // For 4, 1, 1, 1, 0.1, 0.2 the last two become one value, shown as "0.3" because the sum is
  // rounded for display.
  const number = sum(values.slice(COLOURS).map((value) => value.number))
  return [...values.slice(0, COLOURS), { number, shown: formatNumber(number) }]
}

export function buildBars(bars: Element): Element | undefined {
  const rows = complete(childrenOf(bars, 'bar').map(readRow))
  const first = rows?.[0]
  if (!rows || !first) return undefined
  const count = first.values.length
  // Rows must agree in their number of values and in the attribute they use, since one legend and
  // one layout serve them all.
  if (rows.some(({ values, isSeries }) => values.length !== count || isSeries !== first.isSeries)) {
    return undefined
  }
  const all = rows.flatMap(({ values }) => values.map(({ number }) => number))
  // An author's `max` wins even when it is below the largest value; such bars are cut at 100%. The
  // 0 keeps the result from being negative when all values are, and the next check then refuses
  // the chart.
  const maximum = parseNumber(attribute(bars, 'max')) ?? Math.max(0, ...all)
  if (maximum <= 0) return undefined
  const unit = unitOf(bars)
  // Exactly four series are dense but not truncated; a fifth makes the chart both.
  const isDense = count >= COLOURS
  const isTruncated = count > COLOURS
  return box(
    'div',
    isDense ? 'cb-block cb-bars cb-bars--dense' : 'cb-block cb-bars',
    [
      buildHeader(bars, count),
      box(
        'div',
        'cb-bars-rows',
        rows.map((row) => buildRow(row, { maximum, unit, isDense })),
      ),
    ],
    isTruncated ? { dataCbTruncated: 'true' } : {},
  )
}

function buildHeader(bars: Element, count: number): Element | undefined {
  const title = attribute(bars, 'title')
  const names = (attribute(bars, 'series') ?? '')
    .split(',')
    .map((name) => name.trim())
    .filter(Boolean)
  const slots = Array.from({ length: Math.min(count, COLOURS) }, (_, at) =>
    legendItem(seriesClass(at), names[at]),
  )
  if (count > COLOURS) slots.push(legendItem(seriesClass(COLOURS), 'Other'))
  // One series needs no legend, so without a title nothing would be left in the header.
  if (!title && count < 2) return undefined
  return box('div', 'cb-bars-header', [
    title && box('span', 'cb-bars-title', [title]),
    count > 1 && box('div', 'cb-legend', slots),
  ])
}

interface Scale {
  maximum: number
  unit: string
  isDense: boolean
}

function buildRow({ label, values }: Row, { maximum, unit, isDense }: Scale): Element {
  const shown = sumUpTheRest(values)
  const tracks = shown.map((value, at) => {
    const style = `width: ${percentageOf(value.number, maximum)}%`
    const track = box('div', 'cb-bar-track', [
      box('div', `cb-bar-fill ${seriesClass(at)}`, [], { style }),
    ])
    if (!isDense) return track
    return box('div', 'cb-bar-seg', [track, box('span', 'cb-bar-seg-value', [value.shown + unit])])
  })
  return box('div', 'cb-bar-row', [
    box('span', 'cb-bar-row-label', [label]),
    box('div', 'cb-bar-group', tracks),
    !isDense &&
      box('span', 'cb-bar-row-value', [shown.map((value) => value.shown + unit).join(' · ')]),
  ])
}
