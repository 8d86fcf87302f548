/*
 * Draws a ring of slices with a legend beside it. The slices are read and checked, those past the
 * fourth are added up, and the shares of the total then drive both the arcs and the accessible
 * name. Arc, colour and legend entry belong together by their place in the list, so its order must
 * stay the same throughout.
 */
import type { Element } from 'hast'
import { seriesClass } from './bars'
import { attribute, box, childrenOf, complete, textOf } from './build'
import { formatNumber, parseNumber, sum } from './numbers'

interface Slice {
  label: string
  number: number
  shown: string
}

/** More slices than these are summed up. */
const COLOURS = 4

const toTenth = (number: number): number => Math.round(number * 10) / 10

export function buildDonut(donut: Element): Element | undefined {
  const slices = complete(childrenOf(donut, 'slice').map(readSlice))
  const total = sum(slices?.map(({ number }) => number) ?? [])
  // A ring needs at least two slices and a total above zero, since the shares are divided by it.
  if (!slices || slices.length < 2 || total <= 0 || !Number.isFinite(total)) return undefined
  const shown = sumUpTheRest(slices)
  // Shares stay unrounded here, so that rounding does not add up in the offsets of later arcs.
  const shares = shown.map(({ number }) => (number / total) * 100)
  const name = shown.map(({ label, shown: value }, at) => {
    return `${label} ${value} (${Math.round(shares[at] ?? 0)}%)`
  })
  return box('div', 'cb-block cb-donut-block', [
    box('div', 'cb-donut', [
      box('svg', '', shares.map(buildArc), {
        width: '104',
        height: '104',
        viewBox: '0 0 42 42',
        role: 'img',
        ariaLabel: `${name.join(', ')}.`,
      }),
    ]),
    box(
      'div',
      'cb-donut-legend',
      shown.map(({ label, shown: value }, at) =>
        box('div', '', [
          box('i', `cb-donut-swatch ${seriesClass(at)}`),
          label,
          box('b', '', [value]),
        ]),
      ),
    ),
  ])
}

function readSlice(slice: Element): Slice | undefined {
  const label = textOf(slice)
  const shown = attribute(slice, 'value')
  const number = parseNumber(shown)
  // Zero is allowed, but a negative number would make a share that no arc can show.
  return label && shown && number !== undefined && number >= 0
    ? { label, number, shown }
    : undefined
}

function sumUpTheRest(slices: Slice[]): Slice[] {
  // Further slices that are all 0 add no "Other": 1, 1, 1, 1, 0, 0 gives four entries.
  const number = sum(slices.slice(COLOURS).map((slice) => slice.number))
  const rest = number > 0 ? [{ label: 'Other', number, shown: formatNumber(number) }] : []
  return [...slices.slice(0, COLOURS), ...rest]
}

/** A piece of the ring, whose length is 100; the first begins at twelve o'clock. */
function buildArc(share: number, at: number, shares: readonly number[]): Element {
  // A circle's stroke begins at three o'clock, so an offset of 25 moves the start back a quarter
  // turn. With 50 already drawn, 25 - 50 = -25 wraps to 75.
  const before = sum(shares.slice(0, at))
  return box('circle', `cb-donut-arc ${seriesClass(at)}`, [], {
    cx: '21',
    cy: '21',
    r: '15.9',
    fill: 'none',
    strokeWidth: '7',
    strokeDashArray: [String(toTenth(share)), String(toTenth(100 - share))],
    strokeDashOffset: String(toTenth((((25 - before) % 100) + 100) % 100)),
  })
}
