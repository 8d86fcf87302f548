/*
 * Drives the command palette from the keyboard: opening it, searching documents, chats and pages,
 * and going to what was chosen. Helpers look inside the dialog by the name of a result group, so a
 * test also states where a match belongs. Delays and failures on the deployment decide the order
 * in which results arrive. Several tests type without clicking anywhere first, which works only if
 * the palette has moved the focus to the right place.
 */
import type { Page, Request } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()
let page: Page
beforeEach(async () => {
  page = await site.enter()
})

const composer = () => page.getByRole('textbox', { name: 'Ask Loomwell' })
const palette = () => page.getByRole('dialog', { name: 'Command palette' })
const group = (name: string) => palette().getByRole('group', { name }).getByRole('option')
const selected = () => palette().getByRole('option', { selected: true }).textContent()

it('opens a document by a few letters of its name, and offers it again the next time', async () => {
  await page.keyboard.press('Control+k')
  await page.keyboard.type('laupl')
  // The letters come from the beginnings of two words, "Lau" and "pl" in "Launch plan", with the
  // ones between left out.
  await group('Files').getByText('engineering/Launch/Launch plan.md').click()
  await palette().waitFor({ state: 'detached' })
  await page.getByRole('heading', { name: 'Launch plan, first quarter' }).first().waitFor()
  await page.keyboard.press('Control+Shift+P')
  await expect
    .poll(() => group('Recent').allTextContents())
    .toEqual(['Launch plan, first quarterengineering/Launch/Launch plan.md'])
})

it('selects the best match, also when it comes after others and the pointer rests on the list', async () => {
  await page.reload()
  await composer().waitFor()
  // Holds the file names back so that matches in the contents come first. The better match arrives
  // later and still has to become the selected one.
  site.deployment.faults.add({ path: '/v1/knowledge/folders', delayMs: 600 })
  // The pointer is put there before the palette opens. A list that appears beneath it must not
  // take this for a choice.
  await page.mouse.move(640, 400)
  await page.keyboard.press('Control+k')
  await page.keyboard.type('launch plan.md')
  await group('Contents').first().waitFor()
  await group('Files').first().waitFor()
  expect(await selected()).toContain('engineering/Launch/Launch plan.md')
})

it('finds documents by what they say, and says so when it cannot', async () => {
  await page.keyboard.press('Control+k')
  await page.keyboard.type('reseller')
  await group('Contents').getByText('Reseller prices', { exact: true }).waitFor()
  site.deployment.faults.add({ path: '/v1/knowledge/search', answer: { status: 503 } })
  // Inserted in one go. Typed letter by letter, it could spend the failure on a search for half
  // the text, and a later one would already succeed.
  await page.keyboard.insertText(' qqq')
  await palette().getByText('Search could not be completed. Try again.').waitFor()
  // One more letter starts a new search. It is answered normally, so the message changes from a
  // failure to an empty result.
  await page.keyboard.type('q')
  await palette().getByText('No matches.').waitFor()
})

it('finds a chat that the sidebar has not loaded', async () => {
  const title = 'What other lamps promise'
  const [maria] = site.deployment.data.people
  if (!maria) throw new Error('Nobody works here.')
  // Five newer chats push the older one out of what the sidebar loads; the count of 0 below makes
  // sure of that before the palette is tried.
  for (const day of [1, 2, 3, 4, 5])
    site.deployment.data.chats.start({ title: `Day ${day}` }, maria)
  await page.reload()
  await page.getByText('Day 5').waitFor()
  expect(await page.getByText(title).count()).toBe(0)
  await page.keyboard.press('Control+k')
  await page.keyboard.type('other lamps')
  await group('Actions').getByText(title).click()
  // The title may show as a heading, as plain text or as both, and first keeps several matches
  // from being an error.
  await page.getByRole('heading', { name: title }).or(page.getByText(title)).first().waitFor()
})

it('gives up a slow search as soon as somebody types on', async () => {
  site.deployment.faults.add({ path: '/v1/knowledge/search', delayMs: 30_000 })
  const isSearch = (request: Request) => request.url().includes('/v1/knowledge/search')
  await page.keyboard.press('Control+k')
  await page.keyboard.insertText('resell')
  // What is given up before it arrives would leave the delay to the next search.
  const searches = () => site.deployment.traffic.to('GET', '/v1/knowledge/search')
  await expect.poll(searches).toHaveLength(1)
  // Listening starts before the next letters are typed, since the request may be given up at once
  // and the event would be missed. A cancelled request counts as failed.
  const givenUp = page.waitForEvent('requestfailed', isSearch)
  await page.keyboard.insertText('er')
  await givenUp
  // The delay went with the first search, so the result of the second comes long before thirty
  // seconds are over.
  await group('Contents').getByText('Reseller prices', { exact: true }).waitFor()
})

it('moves through the list and back to where the person was writing', async () => {
  await composer().focus()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('settings')
  await group('Actions').first().waitFor()
  const first = await selected()
  await page.keyboard.press('ArrowUp')
  expect(await selected()).not.toBe(first)
  await page.keyboard.press('ArrowDown')
  expect(await selected()).toBe(first)
  await page.keyboard.press('Escape')
  // Goes wherever the focus is, so the words reach the composer only if Escape has given the focus
  // back.
  await page.keyboard.type('Where were we?')
  expect(await composer().inputValue()).toBe('Where were we?')
})

it('leads the keyboard into the page that it opens', async () => {
  // Opens a page by its first match and expects the focus on an element whose whole text is the
  // given place, such as the heading of that page.
  const run = async (query: string, place: string) => {
    await page.keyboard.press('Control+k')
    await page.keyboard.type(query)
    await group('Actions').first().waitFor()
    await page.keyboard.press('Enter')
    await expect.poll(() => page.evaluate('document.activeElement.textContent')).toBe(place)
  }
  await composer().focus()
  await run('settings account', 'Account')
  await page.keyboard.press('Escape')
  await expect.poll(() => composer().evaluate((field) => field.matches(':focus'))).toBe(true)
  await run('inbox', 'Inbox')
  await run('recordings', 'Recordings')
  // It would have the focus again if the page were not opened from here.
  await page.getByRole('button', { name: 'Show chats' }).focus()
  await run('schedules', 'Schedules')
})

it('makes room for a document that is opened over the calendar, and leads the keyboard into it', async () => {
  await page.keyboard.press('Control+k')
  await page.keyboard.type('calendar')
  await group('Actions').getByText('Calendar').click()
  await page.getByRole('heading', { name: 'Calendar', exact: true }).waitFor()
  await page.keyboard.press('Control+k')
  await page.keyboard.type('safety test')
  await group('Files').getByText('Safety test.md').first().click()
  const reader = page.getByRole('complementary', { name: 'Document reader' })
  await reader.getByRole('heading', { name: 'What we changed' }).waitFor()
  // The focus may be on anything inside the reader, so it is enough that the panel contains the
  // active element.
  await expect
    .poll(() => reader.evaluate((panel) => panel.contains(panel.ownerDocument.activeElement)))
    .toBe(true)
})
