import type { Locator, Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()
let page: Page
beforeEach(async () => {
  page = await site.enter()
  // Nothing has to scroll before it can be pressed.
  await page.setViewportSize({ width: 1280, height: 1000 })
})

const button = (name: string | RegExp) => page.getByRole('button', { name })
const field = () => page.getByRole('textbox', { name: 'Ask Loomwell' })
const doubleClick = (control: Locator) => control.dblclick({ delay: 60 })
/** Longer than a second click takes to arrive. */
const settle = () => page.waitForTimeout(400)

const decisions = () =>
  site.deployment.traffic.requests.filter(({ path }) => path.endsWith('/decision')).length

it('allows one approval, not the one that moves into its place', async () => {
  await button(/Approve mode/).click()
  await page.getByText('Manual', { exact: true }).first().click()
  await field().fill('approve outside, delete workflow, launch')
  await field().press('Enter')
  const yes = button('Yes')
  await expect.poll(() => yes.count()).toBe(3)
  await doubleClick(yes.last())
  await settle()
  await expect.poll(decisions).toBe(1)

  // A hand that moves between its clicks makes no double click of them.
  await expect.poll(() => yes.last().isEnabled()).toBe(true)
  const { x, y } = (await yes.last().boundingBox()) ?? expect.unreachable('It is out of view.')
  await page.mouse.click(x + 20, y + 10)
  await page.waitForTimeout(120)
  await page.mouse.click(x + 30, y + 10)
  await settle()
  await expect.poll(decisions).toBe(2)
})

it('sends one e-mail, not the next one as well', async () => {
  await field().fill('Write an e-mail to the resellers')
  await field().press('Enter')
  await page.getByText('1 / 2').waitFor()
  await doubleClick(button(/^Send email to/))
  await settle()
  const { emailDrafts } = site.deployment.data
  await expect
    .poll(() => emailDrafts.map(({ status }) => status).sort())
    .toEqual(['sent', 'staged'])
})

it('sends a message without stopping its answer', async () => {
  await field().fill('Tell me the long story')
  await doubleClick(button('Send message'))
  await settle()
  await button('Stop generation').waitFor()
})

it('removes one file of two', async () => {
  const files = ['Offer.pdf', 'Prices.pdf'].map((name) => ({
    name,
    mimeType: 'application/pdf',
    buffer: Buffer.from(name),
  }))
  await page.locator('input[type="file"]').setInputFiles(files)
  await button('Remove Prices.pdf').waitFor()
  await doubleClick(button('Remove Offer.pdf'))
  await settle()
  expect(await button('Remove Prices.pdf').count()).toBe(1)
})
