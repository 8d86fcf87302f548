/*
 * Drives a browser through Playwright to check which unsent text and which view outlive a reload,
 * a duplicated tab, a logout or a step back. A test gets a page from the shared `site`, writes
 * something, disturbs the page and then reads the field again. What the page shows and what its
 * tab has in sessionStorage are polled apart, as a test may need the second settled before it goes
 * on. The last test starts a browser and a site of its own and has to close both.
 */
import { findBrowser } from '@loomwell/desktop-host'
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { signIn } from '../support/signIn'
import { freshWebSite } from './freshWebSite'
import { openWebSite, startBrowser } from './webPage'

const site = freshWebSite()

const message = (page: Page) => page.getByRole('textbox', { name: 'Ask Loomwell' })
/**
 * Gives matchers that ask again until they hold or time out, so the whole chain must be awaited.
 * Text put back after a load need not be there at once.
 */
const written = (page: Page) => expect.poll(() => message(page).inputValue())
const kept = (page: Page) => expect.poll(() => page.evaluate('JSON.stringify(sessionStorage)'))
const press = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).first().click()

/** A new tab of the same browser. A duplicated one begins with all that the first one has kept. */
async function openTab(page: Page, isDuplicate = false): Promise<Page> {
  // Begin to wait before the page opens the tab, or the event could be missed.
  const opening = page.waitForEvent('popup')
  // Without `noopener` the new tab starts with a copy of this tab's sessionStorage, with it the
  // storage starts empty. `void` keeps the window object from becoming the result.
  await page.evaluate(`void open(location.href, '', '${isDuplicate ? '' : 'noopener'}')`)
  const tab = await opening
  await message(tab).waitFor()
  return tab
}

it('brings back what people were writing, to the last letter', async () => {
  const page = await site.enter()
  await message(page).fill('Ask Ines about')
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Schedules')
  await page.getByRole('option', { name: 'Schedules' }).first().click()
  await press(page, 'New schedule')
  await page.getByLabel('Title').fill('Samples of the')
  await page.reload()
  await press(page, 'New schedule')
  await expect.poll(() => page.getByLabel('Title').inputValue()).toBe('Samples of the')
  await page.goBack()
  await written(page).toBe('Ask Ines about')
})

it('brings back the chat that was on screen: phones load the page anew after a look at another app', async () => {
  const page = await site.enter()
  await page.getByRole('button', { name: /^Q1 launch/ }).click()
  const answer = page.getByText('Half of the launch still happens')
  await answer.waitFor()
  await message(page).fill('And who')
  await page.reload()
  // Nobody clicks the chat again: its answer has to come back by itself.
  await answer.waitFor()
  await written(page).toBe('And who')
  await press(page, 'New chat in General')
  await answer.waitFor({ state: 'detached' })
  await page.reload()
  await page.getByRole('heading', { name: 'New chat' }).waitFor()
})

it('brings back a step of a workflow whose last letters only the end of the page has kept', async () => {
  const page = await site.enter('/workflows')
  await page.getByRole('link', { name: 'File supplier invoices', exact: true }).click()
  await page.getByRole('button', { name: 'Select Find new invoices' }).press('Enter')
  await page.getByLabel('Label').fill('Last words')
  // Follows the typing at once, so saving with a delay would be too late here.
  await page.reload()
  await page.getByRole('button', { name: 'Select Last words' }).waitFor()
})

it('brings back the text of a document that could not be stored, also on a poor line', async () => {
  const page = await site.enter()
  const path = 'engineering/Launch/Launch plan.md'
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Launch plan')
  await page.getByText(path).first().click()
  await press(page, 'Edit')
  await page.getByLabel('Markdown editor').waitFor()
  // Refuses each PUT of a document until `accept()` takes the fault away, so the text cannot reach
  // the deployment before the reload.
  const refused = { method: 'PUT', path: /documents/, times: Infinity, answer: { status: 503 } }
  const accept = site.deployment.faults.add(refused)
  await page.keyboard.type('By the way')
  // Whoever closes the tab would lose it.
  page.once('dialog', (question) => void question.accept())
  // Breaks the first request with this name in its URL and lets the next one through. It is set
  // before the reload to meet the requests made from then on.
  await page.route(/saveSessions/, (route) => route.abort(), { times: 1 })
  await page.reload()
  accept()
  await press(page, 'Open')
  await page.getByText('By the way').waitFor()
})

it('sends a message once that was under way when its page was loaded again', async () => {
  const page = await site.enter()
  const question = 'Who prints the labels?'
  await page.context().setOffline(true)
  await message(page).fill(question)
  await message(page).press('Enter')
  // An empty field shows that the page has taken the message over. Going online or reloading
  // sooner would test a message not yet sent.
  await written(page).toBe('')
  await page.context().setOffline(false)
  await page.reload()
  await written(page).toBe(question)
  await message(page).press('Enter')
  // Looks through all conversations, so a second copy would count even in another chat.
  const asked = () =>
    site.deployment.data.chats.conversations
      .flatMap(({ messages }) => messages)
      .filter(({ content }) => content === question)
  await expect.poll(asked).toHaveLength(1)
})

it('leaves what was written to the first of two tabs when somebody duplicates it', async () => {
  const page = await site.enter()
  await message(page).fill('Ask Ines')
  // A duplicate copies the storage as it is when it opens. Without this wait it might inherit
  // nothing, and the checks below would pass for no reason.
  await kept(page).toContain('Ask Ines')
  const copy = await openTab(page, true)
  await kept(copy).not.toContain('Ask Ines')
  await written(copy).toBe('')
  await page.reload()
  await written(page).toBe('Ask Ines')
})

it('takes away what was written when its person logs out in another tab', async () => {
  const page = await site.enter()
  await message(page).fill('Ask Ines')
  await kept(page).toContain('Ask Ines')
  const other = await openTab(page)
  await other.getByRole('button', { name: 'Account menu' }).click()
  await other.getByRole('menuitem', { name: 'Log out' }).click()
  await other.getByRole('dialog').getByRole('button', { name: 'Log out', exact: true }).click()
  await page.getByRole('heading', { name: 'Welcome back' }).waitFor()
  await kept(page).not.toContain('Ask Ines')
  await signIn(page, 'tomas@northlight.example')
  await written(page).toBe('')
})

it('loses nothing on screen for want of room, and keeps it once there is some', async () => {
  const page = await site.enter()
  // Fills the storage to the last character. After a refusal the text shrinks to just under half,
  // 4194304 to 2097151 to 1048575 and so on down to 1 and then 0, which ends the loop.
  await page.evaluate(`
    for (let text = 'x'.repeat(2 ** 22), count = 0; text; count += 1)
      try { sessionStorage.setItem('other' + count, text) } catch { text = text.slice(text.length / 2 + 1) }
  `)
  await message(page).fill('Ask Ines')
  await page.getByRole('button', { name: 'Inbox' }).first().click()
  await page.goBack()
  await written(page).toBe('Ask Ines')
  // Makes room without touching the page's own entries. Nothing is typed afterwards, so the page
  // itself must store the text before the reload.
  await page.evaluate(`
    for (const key of Object.keys(sessionStorage)) if (key.startsWith('other')) sessionStorage.removeItem(key)
  `)
  await page.reload()
  await written(page).toBe('Ask Ines')
})

it('shows the page as it was after "Back", unless a later one has gone on with its text', async () => {
  // The bare one of the other tests keeps no page.
  const browser = await startBrowser({
    executablePath: findBrowser() ?? undefined,
    ignoreDefaultArgs: ['--disable-back-forward-cache'],
  })
  const { close, deployment, enter } = await openWebSite({}, browser)
  try {
    const page = await enter()
    // Evaluating fails while one page gives way to the next. The catch returns a string that fits
    // neither expectation, so the poll goes on.
    const mark = () => page.evaluate('globalThis.mark').catch(() => 'between pages')
    // The timer lets `evaluate` return before the page it runs in is left.
    const go = (step: string) => page.evaluate(`void setTimeout(() => { ${step} })`)
    // A global lives as long as its document: it is still there if "Back" shows the kept page, and
    // undefined if the page was loaded anew.
    await page.evaluate(`mark = 'as it was'`)
    await message(page).fill('Ask Ines')
    await page.goto(`${deployment.origin}/v1/health`)
    await go('history.back()')
    await expect.poll(mark).toBe('as it was')
    await written(page).toBe('Ask Ines')

    await page.goto(`${deployment.origin}/v1/health`)
    await page.goto(deployment.origin)
    await message(page).fill('Ask Tomás')
    // Skips the health page and lands on the first of the two app pages. That one still had "Ask
    // Ines" on screen, so it must load anew to show the later text.
    await go('history.go(-2)')
    await expect.poll(mark).toBe(undefined)
    await written(page).toBe('Ask Tomás')
  } finally {
    await close()
    await browser.close()
  }
})
