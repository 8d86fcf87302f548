/*
 * Checks what people see when they return to a page: what was there before, without waiting, but
 * nothing that they have just made untrue. The tests move about by links, history and the back
 * button within one loaded page, so that what it remembers is kept. Holding the answers of the
 * deployment then separates what comes from that memory from what has been fetched again.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite({ pace: 5 })

/** As a link within the program does. */
const open = (page: Page, path: string) =>
  page.evaluate(
    `history.pushState({}, '', '${path}'); dispatchEvent(new PopStateEvent('popstate'))`,
  )

/** The deployment answers nothing more until the returned function is called. */
const holdAnswers = () => site.deployment.faults.hold({ path: /^\/v1/, times: Infinity })

it('shows pages as they were before the deployment has answered', async () => {
  const page = await site.enter()
  const pages = [
    ['/inbox', 'Two of the new plugs passed our pull test.'],
    ['/calendar', 'Your calendars'],
    ['/agents', 'Market scout'],
    ['/schedules', 'What resellers asked'],
    ['/workflows', 'Weekly launch report'],
    ['/workflows?view=log', 'Current node'],
    ['/settings?section=auto-review-rules', 'Company rule'],
  ] as const
  for (const [path, text] of pages) {
    await open(page, path)
    await page.getByText(text).first().waitFor()
  }
  holdAnswers()
  // The last page is the current one, so it is left out: going back from the settings must first
  // show the flow log, and in the end the inbox.
  for (const [, text] of pages.toReversed().slice(1)) {
    await page.goBack()
    await page.getByText(text).first().waitFor({ timeout: 5000 })
  }
})

it('never shows a workflow as active that its owner has just switched off', async () => {
  const page = await site.enter()
  await open(page, '/workflows')
  const link = page.getByRole('link', { name: 'File supplier invoices', exact: true })
  await link.click()
  await page.getByLabel('Active workflow').click()
  await page.getByText('Inactive', { exact: true }).waitFor()
  const answer = holdAnswers()
  await page.getByRole('link', { name: 'Workflows' }).first().click()
  await page.getByRole('heading', { name: 'Workflows' }).waitFor()
  // While the answer is held, the list leaves the workflow out instead of showing its old state.
  // The row appears once the answer is let through, as inactive.
  expect(await link.count()).toBe(0)
  answer()
  await page.getByRole('row', { name: /File supplier invoices.*Inactive/ }).waitFor()
})

it('leads people back to the run that they have opened from a long list', async () => {
  const body = JSON.stringify({ of: 'maria@northlight.example' })
  const headers = { 'content-type': 'application/json' }
  // Adds the runs before the page is entered, so the log is long enough to have older ones to
  // load.
  await fetch(`${site.deployment.origin}/_test/workflow-runs`, { method: 'POST', headers, body })
  const page = await site.enter('/workflows?view=log')
  const search = page.getByLabel('Search Flow Log')
  await search.fill('invoices')
  await page.getByRole('button', { name: 'Load older runs' }).click()
  const run = page.getByRole('row').nth(55).getByRole('link')
  await run.scrollIntoViewIfNeeded()
  // Nobody presses it before they have seen it.
  await page.evaluate('new Promise(requestAnimationFrame)')
  await run.click()
  await page.getByRole('link', { name: 'Flow Log' }).click()
  // The opened run was far down the list. It is near the top of the window again only if the older
  // runs, the search and the scroll position have been restored.
  await expect.poll(async () => (await run.boundingBox())?.y).toBeLessThan(720)
  expect(await search.inputValue()).toBe('invoices')
})
