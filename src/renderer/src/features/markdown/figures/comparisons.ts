/*
 * Builds two figures that set values against a maximum: pairs of dots joined by a line, and a
 * single filled track. Both read their attributes first and return undefined if a needed one is
 * missing or no number, before any markup is made. Positions are held between 0 and 100% by
 * `percentageOf`, while the texts beside them come from the values as given.
 */
import type { Element } from 'hast'
import { legendItem } from './bars'
import { attribute, box, childrenOf, complete, textOf, unitOf } from './build'
import { formatDelta, parseNumber, percentageOf } from './numbers'

/** Two values of each row on one line, and how far they lie apart. */
export function buildDumbbell(dumbbell: Element): Element | undefined {
  const from = attribute(dumbbell, 'from')
  const to = attribute(dumbbell, 'to')
  const rows = complete(
    childrenOf(dumbbell, 'row').map((row) => {
      const label = textOf(row)
      const start = parseNumber(attribute(row, 'from'))
      const end = parseNumber(attribute(row, 'to'))
      // The numbers are compared with undefined because 0 is a valid value and would fail a plain
      // truth test.
      return label && start !== undefined && end !== undefined ? { label, start, end } : undefined
    }),
  )
  if (!from || !to || !rows?.length) return undefined
  // The 0 keeps the maximum from being negative, so rows with nothing above zero are refused below
  // unless the author gives a `max`.
  const largest = Math.max(0, ...rows.flatMap(({ start, end }) => [start, end]))
  const maximum = parseNumber(attribute(dumbbell, 'max')) ?? largest
  if (maximum <= 0) return undefined
  const title = attribute(dumbbell, 'title')
  const unit = unitOf(dumbbell)
  return box('div', 'cb-block cb-dumbbell', [
    box('div', 'cb-dumbbell-header', [
      title && box('span', 'cb-dumbbell-title', [title]),
      title && box('span', 'cb-dumbbell-scale', [`${from} → ${to}`]),
      legendItem('cb-seq-from', from),
      legendItem('cb-seq-to', to),
    ]),
    box(
      'div',
      'cb-dumbbell-rows',
      rows.map(({ label, start, end }) => {
        const [left, right] = [percentageOf(start, maximum), percentageOf(end, maximum)]
        // The line begins at the smaller value whichever way the change goes. From 5 to 3 with a
        // maximum of 5 the dots stand at 100% and 60%, so it starts at 60% and is 40% wide.
        const connector = `left: ${Math.min(left, right)}%; width: ${Math.abs(right - left)}%`
        return box('div', 'cb-dumbbell-row', [
          box('span', 'cb-dumbbell-label', [label]),
          box('div', 'cb-dumbbell-track', [
            box('div', 'cb-dumbbell-connector', [], { style: connector }),
            box('div', 'cb-dumbbell-dot cb-dumbbell-dot--from', [], { style: `left: ${left}%` }),
            box('div', 'cb-dumbbell-dot cb-dumbbell-dot--to', [], { style: `left: ${right}%` }),
          ]),
          box('span', 'cb-dumbbell-delta', [formatDelta(end - start) + unit]),
        ])
      }),
    ),
  ])
}

/** How much of a whole is reached. */
export function buildRatio(ratio: Element): Element | undefined {
  const label = textOf(ratio)
  // The written forms are kept for the readout, and the parsed numbers serve only the check and
  // the width. A whole of 0 is still drawn, with an empty track.
  const [value, maximum] = [attribute(ratio, 'value'), attribute(ratio, 'max')]
  const [reached, whole] = [parseNumber(value), parseNumber(maximum)]
  if (!label || reached === undefined || whole === undefined) return undefined
  const note = attribute(ratio, 'note')
  const style = `width: ${percentageOf(reached, whole)}%`
  return box('div', 'cb-block cb-ratio', [
    box('div', 'cb-ratio-row', [
      box('span', 'cb-ratio-label', [label]),
      box('span', 'cb-ratio-readout', [`${value} / ${maximum}`]),
    ]),
    box('div', 'cb-ratio-track', [box('div', 'cb-ratio-fill', [], { style })]),
    note && box('div', 'cb-ratio-note', [note]),
  ])
}
