/*
 * Drives the message field and the controls around it, mostly with bare key presses that go to
 * whatever has the focus. A step that leaves the focus in the wrong place therefore shows up in
 * the next one, often as missing text. The tests cover writing during an answer, drafts with
 * files, starting prompts, and the way through the controls with Tab and Escape.
 */
import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()
let page: Page
beforeEach(async () => {
  page = await site.enter()
})

const field = () => page.getByRole('textbox', { name: 'Ask Loomwell' })
const button = (name: string | RegExp) => page.getByRole('button', { name })
const type = (text: string) => page.keyboard.type(text)
const press = (keys: string) => page.keyboard.press(keys)
const isFocused = () => field().evaluate((element) => element.matches(':focus'))

it('queues, steers and stops from the keyboard, and keeps what is typed meanwhile', async () => {
  await field().focus()
  await type('A long guide, slow')
  await press('Enter')
  await button('Stop generation').waitFor()
  await type('Write to the ones who are late')
  // During an answer Enter puts the message into the queue, while Control+Enter further down sends
  // it into the running answer and past the queue.
  await press('Enter')
  const queue = page.getByRole('list', { name: 'Queued messages' })
  await queue.getByText('Write to the ones who are late').waitFor()
  await button('Send queued message now').waitFor()
  await type('Only those in Sweden')
  await press('Control+Enter')
  await page.getByText('Only those in Sweden').waitFor()
  expect(await queue.getByText('Only those in Sweden').count()).toBe(0)
  await type('And then')
  // The button takes the focus to be pressed. The text typed afterwards still has to land in the
  // field, so stopping must hand the focus back, and must leave both the queue and the draft
  // alone.
  await button('Stop generation').press('Enter')
  await queue.getByText('Send queued (1)').waitFor()
  expect(await field().inputValue()).toBe('And then')
  await type(' …')
  expect(await field().inputValue()).toBe('And then …')
})

it('keeps text and files of each chat, and sends them together', async () => {
  await button(/^New chat/)
    .first()
    .click()
  await expect.poll(isFocused).toBe(true)
  await button(/^Write$/).click()
  await field().focus()
  await button('Build a timeline').hover()
  await type('Compare this with the offer')
  await button('Build a timeline').click()
  await expect.poll(() => field().inputValue()).toMatch(/^Build a timeline/)
  // The prompt has replaced the person's text, and one undo has to bring it back. Setting the
  // value from a script would normally leave the browser nothing to undo.
  await press('Control+z')
  expect(await field().inputValue()).toBe('Compare this with the offer')
  const file = { name: 'Freight.pdf', mimeType: 'application/pdf', buffer: Buffer.from('abc') }
  await page.locator('input[type=file]').setInputFiles([file])
  await button('Remove Freight.pdf').waitFor()
  // Sending waits for the attached file to be ready; Enter before that could not take it along.
  await expect.poll(() => button('Send message').isEnabled()).toBe(true)
  await press('Enter')
  await page.locator('.message--user').getByText('Freight.pdf').waitFor()
  await page.locator('.message--user').getByText('Compare this with the offer').waitFor()
  expect(await field().inputValue()).toBe('')
  expect(await button('Remove Freight.pdf').count()).toBe(0)
})

it('leaves the prompts under the pointer that shows a long one', async () => {
  await page.setViewportSize({ width: 760, height: 800 })
  await button(/^Write$/).click()
  const prompt = button('Build a timeline')
  const before = await prompt.boundingBox()
  await prompt.hover()
  // The long preview has to be showing before the prompt is measured again. If it made the field
  // taller, the prompt would slip from under the pointer and the preview would end.
  await page.getByPlaceholder(/^Build a timeline of/).waitFor()
  expect(await prompt.boundingBox()).toEqual(before)
})

it('leads through every control with Tab, and back to what opened a panel with Escape', async () => {
  await button(/^New chat/)
    .first()
    .click()
  await field().focus()
  const reached: (string | null)[] = []
  for (let step = 0; step < 3; step++) {
    await press('Tab')
    reached.push(await page.evaluate<string>(`document.activeElement.ariaLabel`))
  }
  expect(reached).toEqual([
    'Composer options',
    'Thinking effort: Instant',
    'Approve mode: Auto approve',
  ])
  // The effort starts as Instant and its label says Medium at the end, so the arrow keys have
  // changed it and Escape has closed the panel without undoing that.
  await button(/Thinking effort/).press('ArrowUp')
  await press('ArrowRight')
  await press('Escape')
  expect(await page.evaluate(`document.activeElement.ariaLabel`)).toBe('Thinking effort: Medium')
  await button('Composer options').press('Enter')
  await press('Tab')
  await press('Enter')
  await page.getByRole('dialog', { name: 'Local folders' }).waitFor()
  // There are two layers to leave, the folders and the options they were opened from. The focus
  // has to end on the button that opened the outer one.
  await press('Escape')
  await press('Escape')
  expect(await page.getByRole('dialog').count()).toBe(0)
  expect(await page.evaluate(`document.activeElement.ariaLabel`)).toBe('Composer options')
})
