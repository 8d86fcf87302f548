/*
 * Drives the library of blueprints from the search through the review of the files to the
 * installed skills. Each test begins on a fresh page, and openLibrary waits until the search field
 * is there. The first test goes by keyboard, so each step relies on where the one before has left
 * the focus. The second lets the check for a library fail while the library is in use, and then
 * takes the fault back.
 */
import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite({ pace: 8 })
let page: Page
beforeEach(async () => {
  page = await site.enter()
})

const library = () => page.getByRole('dialog', { name: 'Blueprint library' })
const button = (name: string) => library().getByRole('button', { name })
const focused = () => page.locator(':focus')
/**
 * Gives undefined while nothing is stored under the path, which is how the tests tell before from
 * after.
 */
const stored = (path: string) => site.deployment.data.knowledge.nodes.find((n) => n.path === path)

async function openLibrary() {
  await page.keyboard.press('Control+k')
  await page.keyboard.type('blueprint')
  // Enter takes what is offered at that moment, so the right option has to be there first.
  await page.getByRole('option', { name: 'Open Blueprint library' }).waitFor()
  await page.keyboard.press('Enter')
  await library().getByRole('textbox', { name: 'Search Blueprints' }).waitFor()
}

it('installs a blueprint by keyboard, after a look at each file, and begins to use it', async () => {
  await openLibrary()
  await button('First thirty days').waitFor()
  await page.keyboard.type('interviews')
  // The list has to be narrowed down before Tab, or Enter would open another blueprint.
  await button('First thirty days').waitFor({ state: 'detached' })
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await button('Install this Blueprint').press('Enter')

  await expect.poll(() => focused().getAttribute('role')).toBe('combobox')
  // The three letters narrow the choice down to the brand folder. The first Enter takes it, and
  // the second goes on to the files.
  await page.keyboard.type('bra')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  const contents = library().getByRole('region', { name: 'Source file contents' })
  await contents.getByText('# Find patterns').waitFor()
  await page.keyboard.press('ArrowDown')
  await contents.getByRole('img', { name: 'Contents of find-patterns/wall.png' }).waitFor()
  await page.keyboard.press('ArrowDown')
  await contents.getByText('# Questions for lamp buyers').waitFor()
  // Looking at the files has written nothing yet. That waits for the tick and the button below.
  expect(stored('brand/Skills')).toBeUndefined()

  await library().getByRole('checkbox', { name: 'I have reviewed' }).press('Space')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await library().getByText('Skill folders installed').waitFor()
  expect(stored('brand/Skills/plan-interview/examples/lamp-buyers.md')).toBeDefined()
  // Enter without another Tab: the focus already has to be on the button that begins to use the
  // skills.
  await page.keyboard.press('Enter')
  await page.getByText('These skills are ready:').waitFor()
  expect(await library().count()).toBe(0)
})

it('stays open while nobody knows whether there is a library, and comes back from a folder', async () => {
  const status = { path: '/v1/blueprints/status', answer: { status: 404 }, times: 1000 }
  await openLibrary()
  const restore = site.deployment.faults.add(status)
  // Coming back to the window makes the page ask for the status again. The next line waits for the
  // 404, so that the following steps really run with the failed check.
  await page.evaluate("window.dispatchEvent(new Event('focus'))")
  await expect.poll(() => site.deployment.traffic.to('GET', status.path).at(-1)?.status).toBe(404)
  await button('Offer writer').click()
  await button('Install this Blueprint').click()
  await button('Review destinations').click()
  await library().getByRole('checkbox', { name: 'I have reviewed' }).check()
  await button('Install Blueprint').click()
  await button('Open folder').click()
  await library().waitFor({ state: 'detached' })
  await page
    .getByRole('complementary', { name: 'Folder explorer' })
    .getByText('layout.md')
    .waitFor()

  // Without the fault, the next focus event gets a proper answer, and the library can be opened
  // again.
  restore()
  await page.evaluate("window.dispatchEvent(new Event('focus'))")
  await page.keyboard.press('Control+k')
  await page.keyboard.type('blueprint')
  await page.getByRole('option', { name: 'Open Blueprint library' }).click()
  await button('Get started with Agent').waitFor()
})
