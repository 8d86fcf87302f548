/*
 * Builds a card for one calendar day and a timeline of steps. The card depends on a readable date
 * and leaves out text parts that are empty. The timeline needs a time and a text for each step,
 * and one step without them drops the whole figure.
 */
import type { Element } from 'hast'
import { attribute, box, childrenOf, complete, textOf } from './build'

const ISO_DATE = /^(\d{4})-(\d{2})-(\d{2})$/

/** A calendar date is the same day everywhere, so no time zone takes part. */
function readDate(iso: string | undefined): { month: string; day: string } | undefined {
  // Without a match the list is empty and the parts are undefined, which the next line refuses.
  // `Number` also drops the leading zero, so "07" is shown as 7.
  const [, year, month, day] = (ISO_DATE.exec(iso ?? '') ?? []).map(Number)
  if (!month || !day || month > 12 || day > 31 || year === undefined) return undefined
  // Only the name of the month is taken from this date, so its year and day are fixed. It is both
  // made and formatted in UTC; in local time west of UTC, the first of March would read as
  // February.
  const date = new Date(Date.UTC(2000, month - 1, 1))
  const name = date.toLocaleDateString(undefined, { month: 'short', timeZone: 'UTC' })
  return { month: name, day: String(day) }
}

export function buildDateCard(card: Element): Element | undefined {
  const date = readDate(attribute(card, 'iso'))
  if (!date) return undefined
  const [heading] = childrenOf(card, 'heading')
  const [subline] = childrenOf(card, 'subline')
  // What is left, including a second heading, goes into the description.
  const others = card.children.filter((child) => child !== heading && child !== subline)
  const line = (name: string, text: string) => text && box('div', `cb-datecard-${name}`, [text])
  return box('div', 'cb-block cb-datecard', [
    box('div', 'cb-datecard-chip', [
      box('span', 'cb-datecard-chip-month', [date.month]),
      box('span', 'cb-datecard-chip-day', [date.day]),
    ]),
    box('div', 'cb-datecard-body', [
      heading && line('heading', textOf(heading)),
      subline && line('subline', textOf(subline)),
      line('desc', textOf({ type: 'root', children: others })),
    ]),
  ])
}

/**
 * The match is exact, and other states fall back to `next`: "Done" is drawn as `next`, not as
 * `done`.
 */
const STATES = ['done', 'next', 'blocked']

export function buildTimeline(timeline: Element): Element | undefined {
  const steps = complete(
    childrenOf(timeline, 'at').map((step) => {
      const when = attribute(step, 'when')
      const text = textOf(step)
      if (!when || !text) return undefined
      const state = attribute(step, 'state') ?? ''
      return box(
        'div',
        'cb-timeline-item',
        [
          box('span', 'cb-timeline-dot'),
          box('div', 'cb-timeline-content', [
            box('span', 'cb-timeline-when', [when]),
            box('span', 'cb-timeline-text', [text]),
          ]),
        ],
        { dataCbState: STATES.includes(state) ? state : 'next' },
      )
    }),
  )
  return steps?.length ? box('div', 'cb-block cb-timeline', steps) : undefined
}
