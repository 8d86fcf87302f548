import { fillCalendar } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { openWebSite } from '../pages/webPage'
import { signIn } from '../support/signIn'
import { makeNextVisitFirst } from './firstVisit'

/** Each in ms, for a week of 41 events. */
export interface CalendarFigures {
  /** From the answer of the deployment until they are laid out. */
  opening: number
  /** From the press on a button until the next week is laid out with its events. */
  turning: number
  /** From the press that leads back to the calendar until the same week is laid out. Answers take 300 ms. */
  returning: number
}

const ROUNDS = 7

/** An event that goes on over midnight stands on both days. */
const SHOWN = "document.querySelectorAll('.week-timeline .calendar-event').length >= 41"
const press = (label: string) => `document.querySelector('[aria-label="${label}"]').click()`

const OPEN = `(async () => {
  performance.clearResourceTimings()
  ${press('Show calendar')}
  while (!(${SHOWN})) await new Promise(requestAnimationFrame)
  const drawnAt = performance.now()
  const answers = performance.getEntriesByType('resource')
  return drawnAt - answers.find(({ name }) => name.includes('/calendar/events?')).responseEnd
})()`

/** There and back again, several times; the quickest turn counts. */
const TURN = `(async () => {
  const title = document.querySelector('.calendar-head > h2')
  const costs = []
  for (const way of ['next', 'previous', 'next', 'previous', 'next', 'previous']) {
    const before = title.textContent
    const start = performance.now()
    document.querySelector('[aria-label="Show ' + way + ' week"]').click()
    while (title.textContent === before) await null
    document.body.getBoundingClientRect()
    costs.push(performance.now() - start)
    if (!(${SHOWN})) throw new Error('The week is empty.')
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
  return Math.min(...costs)
})()`

async function showChats(page: Page) {
  await page.evaluate(press('Show chats'))
  await page.getByRole('textbox', { name: 'Ask Loomwell' }).waitFor()
}

const RETURN = `(async () => {
  const start = performance.now()
  ${press('Show calendar')}
  while (!(${SHOWN})) await new Promise(requestAnimationFrame)
  document.body.getBoundingClientRect()
  return performance.now() - start
})()`

export async function measureCalendar(): Promise<CalendarFigures> {
  const site = await openWebSite()
  try {
    fillCalendar(site.deployment)
    const page = await site.visit()
    await page.evaluate("localStorage.setItem('loomwell.calendar.view', 'week')")
    await signIn(page)
    const rounds: CalendarFigures[] = []
    while (rounds.length < ROUNDS) {
      await makeNextVisitFirst(page, site.deployment)
      const opening = await page.evaluate<number>(OPEN)
      // The weeks around it are read while people look at this one.
      await page.waitForTimeout(500)
      const turning = await page.evaluate<number>(TURN)
      await showChats(page)
      const endDelay = site.deployment.faults.add({
        path: /calendar/,
        delayMs: 300,
        times: Infinity,
      })
      rounds.push({ opening, turning, returning: await page.evaluate<number>(RETURN) })
      endDelay()
      await showChats(page)
    }
    // A busy machine only adds.
    const best = (name: keyof CalendarFigures) => Math.min(...rounds.map((round) => round[name]))
    return {
      opening: best('opening'),
      turning: best('turning'),
      returning: best('returning'),
    }
  } finally {
    await site.close()
  }
}
