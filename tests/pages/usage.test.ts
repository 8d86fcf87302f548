/*
 * Checks the usage reports of the administration, whose days follow the time zone of the
 * deployment and not that of the browser. `openReport` signs in as the administrator and waits for
 * the report on today, and `choose` then picks another range. The expected dates are calculated
 * here for Auckland, independently of the page. The tests cover answers that come too late, the
 * limits of a custom range and the way through the table by keyboard.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const DAY = 86_400_000

const site = freshWebSite()

/** The deployment counts its days in Auckland, up to 21 hours ahead. */
async function openReport(section: string) {
  // The browser is set to Los Angeles, where it is often still the day before. A page that used
  // its own clock would then show the wrong date.
  const page = await site.enter(`/admin?section=${section}`, {
    person: 'admin',
    timezoneId: 'America/Los_Angeles',
  })
  await page.getByRole('button', { name: 'Time: Today' }).waitFor()
  return page
}
async function choose(page: Page, range: string) {
  await page.getByRole('button', { name: /^Time: / }).click()
  await page.getByRole('menuitemradio', { name: range }).click()
}
const inAuckland = (locale: string, style: Intl.DateTimeFormatOptions) =>
  new Intl.DateTimeFormat(locale, { ...style, timeZone: 'Pacific/Auckland' }).format(new Date())

it('shows the newest report only, in the days of the deployment', async () => {
  const page = await openReport('token-usage')
  await page.getByText('tokens shown').waitFor()
  const path = '/v1/admin/token-usage/report'
  const release = site.deployment.faults.hold({ path })
  // Begins to listen before the range is chosen, so that the failure of the request can't be
  // missed.
  const aborted = page.waitForEvent('requestfailed', (request) =>
    request.url().includes('time_range=last_12_months&group_by=month'),
  )
  await choose(page, 'Last 12 months')
  // A status of null means that the request has arrived but is still unanswered. Only then is it
  // certain that the old numbers are gone because of the new range.
  await expect.poll(() => site.deployment.traffic.to('GET', path).at(-1)?.status).toBe(null)
  expect(await page.getByText('tokens shown').count()).toBe(0)
  await choose(page, 'Today')
  await aborted
  // Let go only after the older request was aborted, so what appears next has to be the report on
  // today.
  release()

  const today = inAuckland('en-US', { month: 'short', day: 'numeric', year: 'numeric' })
  await page.getByText(`${today} · Pacific/Auckland`).waitFor()
  const bars = page.getByRole('group', { name: 'Token usage over time' }).getByRole('button')
  expect(await bars.count()).toBe(1)
  expect(await bars.getAttribute('aria-label')).toMatch(`${today}: `)
  expect(site.deployment.traffic.to('GET', path).at(-1)?.query).toEqual([
    ['time_range', 'today'],
    ['group_by', 'day'],
  ])
})

it('reports on own dates once they are applied, as far as they can be reported on', async () => {
  const page = await openReport('billable-turns')
  await page.getByText('billable turns shown').waitFor()
  // The Swedish format writes year, month and day with hyphens, which is what date fields hold and
  // what `Date.parse` reads as midnight in UTC. Subtracting whole days in UTC is therefore not
  // disturbed by daylight saving time.
  const today = inAuckland('sv-SE', { dateStyle: 'short' })
  const daysAgo = (days: number) =>
    new Date(Date.parse(today) - days * DAY).toISOString().slice(0, 10)
  await choose(page, 'Custom')
  const first = page.getByLabel('Usage start date')
  expect([await first.inputValue(), await page.getByLabel('Usage end date').inputValue()]).toEqual([
    today,
    today,
  ])
  // Both ends count: from 366 days ago until today makes 367 days, one too many. The refusal has
  // to leave the report on today in place.
  await first.fill(daysAgo(366))
  await page.getByRole('button', { name: 'Apply range' }).click()
  await page.getByText('Choose a range of 366 days or fewer.').waitFor()
  await page.getByRole('button', { name: 'Time: Today' }).waitFor()

  // One day later as the start gives exactly 366 days, and so 366 bars below.
  await first.fill(daysAgo(365))
  await page.getByRole('button', { name: 'Apply range' }).click()
  await page.getByRole('button', { name: 'Time: Custom' }).waitFor()
  const bars = page.getByRole('group', { name: 'Billable turns over time' }).getByRole('button')
  await expect.poll(() => bars.count()).toBe(366)
  // The newest ones are in view.
  const { width } = page.viewportSize() ?? { width: 0 }
  expect((await bars.last().boundingBox())?.x).toBeLessThan(width)
})

it('leads by keyboard to the history of a user and back to where they stand', async () => {
  const page = await openReport('billable-turns')
  await choose(page, 'Last 7 days')
  await page.getByRole('button', { name: 'Next user page' }).click()
  const row = page.getByRole('row', { name: /Goran Ghali/ })
  await row.focus()
  // Down and up again ends on the same row, so Enter must open the user from whom the test
  // started.
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await page.getByRole('region', { name: 'Goran Ghali billable turns details' }).waitFor()
  expect(await page.getByRole('row').count()).toBe(8)
  await page.getByRole('row', { name: /Current/ }).waitFor()
  // Nothing is clicked in between: the focus must already be on something that leads back. The
  // list then has to be on its second page still, with the focus on the same user.
  await page.keyboard.press('Enter')
  await page.getByText('Page 2 of 3').waitFor()
  await page.locator('tr:focus', { hasText: 'Goran Ghali' }).waitFor()
})
