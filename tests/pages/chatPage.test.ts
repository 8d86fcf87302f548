/*
 * Drives the chat page through whole conversations: starting prompts, dropped and pasted files,
 * streamed answers, approvals, edited questions and previews. Each test enters a fresh page, sends
 * a question with ask, and mostly uses the stop button to tell whether an answer is still running.
 * The wording of a question decides what the deployment answers, so these texts are not free to
 * change. Scroll positions are read from the message list itself, and focus is checked wherever
 * the keyboard should be able to go on.
 */
import type { Locator, Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'
import { listen } from './listen'

const site = freshWebSite({ pace: 4 })
let page: Page
beforeEach(async () => {
  page = await site.enter()
})

const field = () => page.getByRole('textbox', { name: 'Ask Loomwell' })
const button = (name: string | RegExp) => page.getByRole('button', { name })
const isFieldFocused = () => field().evaluate((element) => element.matches(':focus'))

async function ask(text: string) {
  await field().fill(text)
  await field().press('Enter')
}
/**
 * The stop button is there while an answer runs, so its absence counts as the end. That also holds
 * before an answer has begun, which matters to tests that start one indirectly.
 */
const isAnswered = () => button('Stop generation').waitFor({ state: 'detached' })
const list = () => page.locator('.message-list')
/**
 * Pixels of the transcript below the visible part. With a height of 2000, scrolled by 1400 in a
 * list 600 high, it is 2000 - 1400 - 600 = 0, the very end. Rounded, because scrollTop can be a
 * fraction.
 */
const distanceToEnd = () =>
  list().evaluate(({ scrollHeight, scrollTop, clientHeight }) =>
    Math.round(scrollHeight - scrollTop - clientHeight),
  )

it('previews a request to begin with, and puts the chosen one into the field', async () => {
  await field().fill('My own words')
  // Anchored, since a plain string would also match longer names that contain the word.
  await button(/^Write$/).press('Enter')
  await button('Build a timeline').hover()
  // The preview goes into the placeholder and leaves the value alone, which is why the person's
  // own words are still there when the pointer moves away.
  expect(await field().getAttribute('placeholder')).toMatch(/^Build a timeline of/)
  await button('Close starter prompts').hover()
  expect(await field().inputValue()).toBe('My own words')
  await button('Build a timeline').press('Enter')
  await expect.poll(() => field().inputValue()).toMatch(/^Build a timeline of/)
  expect(await isFieldFocused()).toBe(true)
})

it('takes files that are dropped anywhere on the page, once', async () => {
  // Builds the drop inside the page, because a DataTransfer with files has to be made there. The
  // events bubble, so a handler further up sees them as well as one on the target.
  const drop = (target: string) =>
    page.evaluate(`{
      const dataTransfer = new DataTransfer()
      dataTransfer.items.add(new File(['abc'], 'Offer.pdf'))
      const target = document.querySelector('${target}')
      for (const type of ['dragenter', 'dragover', 'drop'])
        target.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }))
    }`)
  await drop('.chat-greeting')
  await button('Remove Offer.pdf').waitFor()
  await drop('.composer-box')
  // Two drops, two files. If both the composer and the page around it took the second drop, there
  // would be three.
  await expect.poll(() => button('Remove Offer.pdf').count()).toBe(2)
  expect(await page.getByText('Drop files to attach them').count()).toBe(0)
})

it('attaches a screenshot that is pasted, and takes cells of a spreadsheet as text', async () => {
  // The comparisons are worked out here and reach the page as true or false, so an empty argument
  // leaves that format off the clipboard. The picture is on it in both cases.
  const paste = (html: string, text: string) =>
    page.evaluate(`{
      const clipboardData = new DataTransfer()
      clipboardData.items.add(new File(['abc'], 'image.png', { type: 'image/png' }))
      if (${text !== ''}) clipboardData.setData('text/plain', '${text}')
      if (${html !== ''}) clipboardData.setData('text/html', '${html}')
      const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
      document.querySelector('.composer-box textarea').dispatchEvent(event)
    }`)
  await paste('<table><tr><td>12</td></tr></table>', '12')
  await paste('', '')
  // A click insists on exactly one match, so it would fail if the spreadsheet cells had been
  // attached as a picture too.
  await button('Remove image.png').click()
  expect(await button('Remove image.png').count()).toBe(0)
})

it('follows an answer until the reader scrolls up, and from the end on again', async () => {
  await ask('Is the launch on track?')
  await isAnswered()
  await ask('Tell me the long story')
  const top = () => list().evaluate(({ scrollTop }) => Math.round(scrollTop))
  // Waits until the answer is long enough to have scrolled the list far down; before that there
  // would be no room to scroll up by 400.
  await expect.poll(top).toBeGreaterThan(900)
  expect(await distanceToEnd()).toBeLessThan(60)
  await list().hover()
  await page.mouse.wheel(0, -400)
  await button('Scroll to bottom').waitFor()
  const before = await top()
  // The answer goes on growing during this pause. An unchanged scrollTop afterwards shows that the
  // list has stopped following it.
  await page.waitForTimeout(500)
  expect(await top()).toBe(before)
  await button('Scroll to bottom').press('Enter')
  await expect.poll(distanceToEnd).toBeLessThan(60)
  expect(await isFieldFocused()).toBe(true)
})

it.each([
  ['', 'Give me the numbers'],
  [' while pictures come', 'Show me pictures'],
])('keeps the end of an answer in view when its work folds away%s', async (_when, question) => {
  await page.setViewportSize({ width: 900, height: 640 })
  await ask(question)
  await isAnswered()
  await page.locator('.quick-actions').waitFor()
  // Pictures that load late change the height, so the network has to be quiet before the distance
  // is measured. It must be exactly 0 here, not just small.
  await page.waitForLoadState('networkidle')
  await expect.poll(distanceToEnd).toBe(0)
})

it('reads out once that an agent works or waits for a decision, and its answer once that is whole', async () => {
  const heard = await listen(page)
  await ask('Think about it')
  await isAnswered()
  await button('Thumbs up').waitFor()
  expect(await heard()).toEqual([
    'Working',
    expect.stringMatching(/^Ask twenty shops, .*first five\.$/s),
  ])
  // The list expected below begins with a new Working and lacks the first answer, so heard gives
  // what was read out since it was last called.
  await ask('approve rule')
  await button('Decline').click()
  await isAnswered()
  await expect.poll(() => button('Thumbs up').count()).toBe(2)
  expect(await heard()).toEqual(['Working', 'Waiting for approval', 'Working', expect.any(String)])
})

it('leaves an answer as it is drawn when the stored one takes its place', async () => {
  await ask('A long guide')
  // Taken while the answer is still being written. The handle stays with this very element, so
  // isConnected turns false if the stored answer is drawn anew, even with the same text. The exact
  // name keeps Step 10 and its like out.
  const heading = await page.getByRole('heading', { name: 'Step 1', exact: true }).elementHandle()
  await button('Stop generation').click()
  await button('Thumbs up').waitFor()
  expect(await heading?.evaluate(({ isConnected }) => isConnected)).toBe(true)
})

it('leaves what somebody reads in its place when the transcript gets narrower, and when they go to the chats', async () => {
  await ask('A long guide')
  const list = page.locator('.message-list')
  await expect.poll(() => list.evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(900)
  await button('Stop generation').click()
  await button('Thumbs up').waitFor()
  await list.evaluate((element) => element.scrollBy(0, -300))
  await button('Scroll to bottom').waitFor()
  // Finds the first heading at or below the upper edge of the list, which is what the reader has
  // before them. Later measurements follow this element and not its text.
  const read = await list.evaluateHandle((element) => {
    const { top } = element.getBoundingClientRect()
    const headings = [...element.querySelectorAll('h1, h2, h3')]
    return headings.find((heading) => heading.getBoundingClientRect().top >= top)
  })
  // NaN makes the comparison below fail if no heading was found, instead of passing by chance.
  const place = () => read.evaluate((heading) => heading?.getBoundingClientRect().top ?? NaN)
  const before = await place()
  await page.setViewportSize({ width: 800, height: 720 })
  // The narrower layout has to be in force before places are compared, or the old one would pass.
  await expect.poll(() => list.evaluate(({ clientWidth }) => clientWidth)).toBeLessThan(500)
  // What stands above it in view may take another line.
  await expect.poll(async () => Math.abs((await place()) - before)).toBeLessThan(70)
  await button('Show chats').click()
  await page.waitForURL('**/chat')
  expect(await read.evaluate((heading) => heading?.isConnected)).toBe(true)
})

it('shows the work of an answer from its beginning when somebody opens it', async () => {
  await ask('Tidy up')
  await isAnswered()
  await button(/^Worked for/).click()
  // The end would be in view if the transcript had followed it.
  await button('Scroll to bottom').waitFor()
})

it('closes the list of references once a source is chosen from it', async () => {
  await ask('Is the launch on track?')
  await isAnswered()
  const references = button('Citations: 2 references').last()
  // Focus alone opens the list of references; Tab then goes into it and Enter chooses a source.
  await references.focus()
  await page.getByRole('dialog', { name: 'Citation references' }).waitFor()
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  const reader = page.getByRole('complementary', { name: 'Document reader' })
  await reader.waitFor()
  expect(await page.getByRole('dialog', { name: 'Citation references' }).count()).toBe(0)
  // People read on in the document, and come back with Escape.
  const hasFocus = (place: Locator) =>
    place.evaluate((element) => element.matches(':focus, :focus-within'))
  await expect.poll(() => hasFocus(reader)).toBe(true)
  await page.keyboard.press('Escape')
  await expect.poll(() => hasFocus(references)).toBe(true)
})

async function chooseManual() {
  await button(/Approve mode/).click()
  await page.getByText('Manual', { exact: true }).first().click()
}

async function askForApproval() {
  // Manual comes before the question, so that the request leads to a card that waits for a
  // decision.
  await chooseManual()
  await ask('approve trash')
  const card = page.getByRole('article', { name: 'Approval proposal' })
  await card.waitFor()
  return card
}

/** Takes another press when the card moves at that moment. */
const sayYes = () =>
  expect
    .poll(async () => {
      const count = await button('Yes').count()
      if (count > 0) await button('Yes').click({ timeout: 2000 })
      return count
    })
    .toBe(0)

it('brings an approval back when the decision did not arrive', async () => {
  const card = await askForApproval()
  const path = /\/proposals\/[^/]+\/decision$/
  // Holds the decision and answers it with 503 once the returned function is called. sayYes comes
  // first, so the button has already gone when the failure arrives and the card has to come back.
  const answer = site.deployment.faults.hold({ method: 'POST', path, answer: { status: 503 } })
  await sayYes()
  answer()
  await card.waitFor()
  await sayYes()
  await page.getByText('You allowed it, and that is done.').waitFor()
  expect(await card.count()).toBe(0)
  expect(await isFieldFocused()).toBe(true)
})

it('answers an edited question in a chat of its own, which asks as often as the first one', async () => {
  await chooseManual()
  await ask('help')
  await isAnswered()
  await button('Edit and fork').last().press('Enter')
  await page.keyboard.press('Control+a')
  await page.keyboard.type('Where does the launch stand?')
  // Whoever looks at something else meanwhile finds their words again.
  await button(/^New chat/)
    .first()
    .click()
  await page.locator('.conversation-row').first().click()
  await button('Edit and fork').last().press('Enter')
  await page.keyboard.press('Enter')
  // Waits for the start first, because isAnswered would be content before the new answer has
  // begun.
  await button('Stop generation').waitFor()
  await isAnswered()
  // The chat made by the edit has to take over the mode that was chosen in the first one.
  await button('Approve mode: Manual').waitFor()
})

it('keeps what an agent thought before it was stopped', async () => {
  await askForApproval()
  await button('Stop generation').click()
  await button('Thumbs up').waitFor()
  await button(/^Worked for/).click()
  await page.getByText("This needs somebody's permission").waitFor()
})

it('keeps the preview of a PDF in its place when somebody clicks a link in it', async () => {
  await ask('Make a PDF of it')
  await page.locator('.pdf-preview').waitFor()
  await isAnswered()
  const preview = page.frameLocator('.pdf-preview')
  // Puts a link into the document in the frame. Following it there would replace that document and
  // the link with it, so finding the link afterwards shows that the frame stayed.
  await preview
    .locator('h1')
    .evaluate((title) => title.insertAdjacentHTML('afterend', '<a href="/elsewhere">Link</a>'))
  await preview.getByText('Link').click()
  await page.waitForLoadState('networkidle')
  expect(await preview.getByText('Link').count()).toBe(1)
})
