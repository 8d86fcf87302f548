/*
 * Follows agents from the chat to their history while requests for them are refused. Each test
 * gets a fresh `page`, which the module keeps in a variable so that `panel` can use it. A message
 * that begins with "Delegate" starts the sub-agent, and its pill in the chat is both the sign that
 * it exists and the way to open it.
 */
import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()
let page: Page
beforeEach(async () => {
  page = await site.enter()
})

/**
 * Reads `page` when called, so it has to be called inside a test, after beforeEach has set it.
 */
const panel = (name: string) => page.getByRole('complementary', { name, exact: true })

it('says why a sub-agent cannot be shown, and shows it once that works again', async () => {
  const composer = page.getByRole('textbox', { name: 'Ask Loomwell' })
  await composer.fill('Delegate the questions')
  await composer.press('Enter')
  const pill = page.locator('.subagent-pill')
  await pill.waitFor()
  const runId = await pill.getAttribute('data-run-id')
  // Aimed at this one run. The `$` leaves longer paths below it alone, such as the one for its
  // approval.
  const refusal = { path: new RegExp(`/agent-runs/${runId}$`), answer: { status: 403 } }
  site.deployment.faults.add(refusal)
  await pill.click()
  const subagent = panel('Chat sub-agents')
  await subagent.getByRole('alert').waitFor()
  await subagent.getByRole('button', { name: 'Retry' }).click()
  await subagent.getByText('Delegate the questions').waitFor()
  await expect.poll(() => subagent.getByRole('alert').count()).toBe(0)
})

it('lets nobody allow what a sub-agent wants before all of it could be read', async () => {
  const composer = page.getByRole('textbox', { name: 'Ask Loomwell' })
  await composer.fill('Delegate this: approve it')
  await composer.press('Enter')
  const path = /\/approve-status$/
  // Far more refusals than the page will ask for, so that the action stays unreadable until the
  // faults are cleared.
  site.deployment.faults.add({ path, times: 1000, answer: { status: 403 } })
  await page.locator('.subagent-pill').click()
  const subagent = panel('Chat sub-agents')
  await subagent.getByText('The complete action could not be read yet.').waitFor()
  expect(await subagent.getByRole('button', { name: 'Yes' }).isDisabled()).toBe(true)
  site.deployment.faults.clear()
  // Nothing is clicked after the clearing: the page asks again by itself.
  await subagent.getByRole('region', { name: 'Complete child knowledge review' }).waitFor()
  await subagent.getByRole('button', { name: 'Yes' }).click()
  await subagent.getByRole('region', { name: 'Pending approval' }).waitFor({ state: 'detached' })
})

it('still says how many agents have worked when their history is closed', async () => {
  await page.goto(`${site.deployment.origin}/agents?runs=1`)
  const history = panel('Agent Run inspector')
  // count() does not wait, so the first entry has to be there before it is called.
  await history.locator('.agent-run').first().waitFor()
  const count = await history.locator('.agent-run').count()
  await page.keyboard.press('Escape')
  await history.waitFor({ state: 'detached' })
  // Escape returns the focus to the button that opens the history, and its label still carries the
  // number counted while the list was open.
  expect(await page.locator(':focus').textContent()).toBe(`Agent Runs (${count})`)
})

it('stops an agent by the Retry beside the failure, and leaves the keyboard there', async () => {
  const composer = page.getByRole('textbox', { name: 'Ask Loomwell' })
  await composer.fill('Delegate this: approve it')
  await composer.press('Enter')
  await page.locator('.subagent-pill').waitFor()
  await page.goto(`${site.deployment.origin}/agents?runs=1`)
  const history = panel('Agent Run inspector')
  await history.getByText('Researcher needs approval').waitFor()
  site.deployment.faults.add({ path: /\/stop$/, answer: { status: 503 } })
  await history.getByRole('button', { name: 'Stop', exact: true }).press('Enter')
  // Nothing clears the fault in between, so it has to be used up by the first attempt for this one
  // to succeed.
  await history.getByRole('button', { name: 'Retry' }).press('Enter')
  await history.getByText('Stop requested.').waitFor()
  // Retry has done its work, and the focus must still be on an element inside the panel.
  await expect.poll(() => history.locator(':focus').count()).toBe(1)
})
