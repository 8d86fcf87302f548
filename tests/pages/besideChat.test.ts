/*
 * Drives what stands beside a chat: the document reader, the e-mail composer, the sub-agents and
 * the calendar. Each test starts from a fresh page in a shared variable and opens panels through
 * the chat, the search or an answer's citation. The tests then switch, close and come back, and
 * check that each panel returns with the right chat and with its text. The last one follows the
 * focus, on which it depends who gets a key press.
 */
import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()
let page: Page
beforeEach(async () => {
  page = await site.enter()
})

const panel = (name: string) => page.getByRole('complementary', { name, exact: true })
const subject = () => panel('Email composer').getByRole('textbox', { name: 'Subject' })
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

async function ask(text: string) {
  const composer = page.getByRole('textbox', { name: 'Ask Loomwell' })
  await composer.fill(text)
  await composer.press('Enter')
}

async function openDocument() {
  await page.keyboard.press('Control+k')
  await page.keyboard.type('launch plan.md')
  // The same path can be offered more than once, so the first one is taken.
  await page.getByRole('option').getByText('engineering/Launch/Launch plan.md').first().click()
}

it('still has the document beside an empty chat after a look at the calendar', async () => {
  await openDocument()
  await panel('Document reader').waitFor()
  await press('Show calendar')
  await page.getByRole('button', { name: /^Open Calendar conv/ }).click()
  await page.getByLabel('Message Calendar').fill('Half a plan')
  await press('Show chats')
  await panel('Document reader').waitFor()
})

it('shows no other chat as the one with the calendar while that is still to be read', async () => {
  await ask('What is still open?')
  const answer = page.getByText('Where the launch stands').first()
  await answer.waitFor()
  // While the list of chats is held back, the page cannot know which of them belongs to the
  // calendar.
  const release = site.deployment.faults.hold({ path: '/v1/chat-conversations' })
  await press('Show calendar')
  await page.getByRole('button', { name: /^Open Calendar conv/ }).click()
  await page.getByRole('region', { name: 'Calendar conversation' }).waitFor()
  // Counted once and before the release, so the old answer has to be gone already and not merely
  // vanish when the list arrives.
  expect(await answer.count()).toBe(0)
  release()
  await page.getByLabel('Message Calendar').waitFor()
})

it('shows what was opened last, and brings back what was there when that is closed', async () => {
  await ask('Write an e-mail to the resellers')
  // Serves as a mark: finding 'Mine' again shows that it is the same draft and not a new one.
  await subject().fill('Mine')
  await openDocument()
  await panel('Document reader').waitFor()
  await press('Collapse document reader')
  await expect.poll(() => subject().inputValue()).toBe('Mine')

  await ask('Delegate it')
  await page.locator('.subagent-pill').first().click()
  await panel('Chat sub-agents').waitFor()
  // Three things are now open on top of each other: the e-mail, the sub-agents and the document.
  // Closing the document brings back the sub-agents, and closing those brings back the e-mail.
  await openDocument()
  await panel('Document reader').waitFor()
  await press('Collapse document reader')
  await panel('Chat sub-agents').waitFor()
  await press('Collapse Sub-agent panel')
  await subject().waitFor()
})

it('leaves the e-mails of a chat beside that chat', async () => {
  await ask('Write an e-mail to the resellers')
  await subject().fill('Mine')
  await page
    .getByRole('button', { name: /^New chat/ })
    .first()
    .click()
  await panel('Email composer').waitFor({ state: 'detached' })
  await page.getByTitle('Write an e-mail to the resellers', { exact: true }).click()
  await expect.poll(() => subject().inputValue()).toBe('Mine')
})

it('leads by keyboard into what an answer cites, out of a page, and back', async () => {
  // For a page in a frame, the outer document reports the frame element as active. The same check
  // thus serves for the text and for '.stored-page'.
  const isFocused = (selector: string) =>
    page.locator(selector).evaluate((element) => element === element.ownerDocument.activeElement)
  await ask('What is still open?')
  const citation = page.getByRole('button', { name: /^Citation: Launch plan/ }).first()
  await citation.press('Enter')
  const text = page.locator('.markdown-doc-body')
  await expect.poll(() => isFocused('.markdown-doc-body')).toBe(true)
  await page.keyboard.press('End')
  // End scrolls the text just when the focus is really inside it, so this tests more than the
  // check above.
  await expect.poll(() => text.evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(0)

  await press('Edit')
  await page.getByLabel('Markdown editor').waitFor()
  // Escape in the editor must not close the reader, as 'Done editing' has to be there afterwards.
  // Pressed again outside the editor, it does close it.
  await page.keyboard.press('Escape')
  await press('Done editing')
  await page.getByRole('button', { name: 'Edit', exact: true }).waitFor()
  await page.keyboard.press('Escape')
  await text.waitFor({ state: 'detached' })

  await page.keyboard.press('Control+k')
  await page.keyboard.type('Samples.html')
  await page.getByRole('option', { name: 'Samples.html' }).first().click()
  const board = page.frameLocator('.stored-page[data-frame-loaded]')
  await board.getByRole('heading', { name: 'Samples' }).click()
  // The click has put the focus into the frame, so the shortcut has to get from there to the page
  // around it.
  await page.keyboard.press('Control+k')
  await page.getByRole('combobox', { name: /^Search/ }).waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => isFocused('.stored-page')).toBe(true)
  await board.locator('[data-id=intro]').click()
  await page.keyboard.press('Escape')
  // After a click on this element, Escape leaves the reader open. After one on the heading, the
  // same key closes it.
  expect(await panel('Document reader').count()).toBe(1)
  await board.getByRole('heading', { name: 'Samples' }).click()
  await page.keyboard.press('Escape')
  await panel('Document reader').waitFor({ state: 'detached' })
})
