/*
 * Uses the workspace as on a phone: a narrow page with touch emulation, in a browser of its own
 * for each test. `enter` prepares that and opens a path, after which the tests tap through chats,
 * settings, files and applications. They check that nothing needs a secondary click, a large
 * window or a keyboard that pops up unasked.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()

/** On a phone, in a browser that the next test doesn't get. */
const enter = (path?: string) =>
  site.enter(path, {
    isNew: true,
    async prepare(page) {
      await page.setViewportSize({ width: 390, height: 844 })
      // The size alone only makes the page narrow. Touch is switched on separately, through the
      // DevTools protocol.
      const device = await page.context().newCDPSession(page)
      await device.send('Emulation.setTouchEmulationEnabled', { enabled: true })
    },
  })

const field = (page: Page) => page.getByRole('textbox', { name: 'Ask Loomwell' })

it('begins a new line with Enter, for which phones have no other key, and sends with its button', async () => {
  const page = await enter()
  await field(page).click()
  // The line break is typed as a press of Enter, which would send the message if Enter did so
  // here.
  await page.keyboard.type('One\nTwo')
  expect(await field(page).inputValue()).toBe('One\nTwo')
  await page.getByRole('button', { name: 'Send message' }).click()
  await expect.poll(() => field(page).inputValue()).toBe('')
})

it('leaves the keyboard down until somebody taps the field: it would cover the answer', async () => {
  const page = await enter()
  const isWriting = () => page.evaluate('document.activeElement.matches("textarea")')
  await page.getByRole('button', { name: 'Show chats' }).click()
  await page.getByRole('button', { name: /^Q1 launch/ }).click()
  // Waits for the content of the chat, so that a field which takes the focus on opening would have
  // done so by now.
  await page.getByText('Half of the launch still happens').waitFor()
  expect(await isWriting()).toBe(false)
  await field(page).fill('And then?')
  await page.getByRole('button', { name: 'Send message' }).click()
  // `fill` has given the field the focus, and the buttons have taken it since. Stopping the answer
  // must not hand it back.
  await page.getByRole('button', { name: 'Stop generation' }).click()
  expect(await isWriting()).toBe(false)
})

it('writes in letters that are large enough for the page to keep its size', async () => {
  const page = await enter()
  // Browsers such as Safari on iOS zoom in when a field with letters below 16 pixels gets the
  // focus. Hidden fields are left out.
  const sizes = () =>
    page.evaluate<string[]>(`
      [...document.querySelectorAll('input, textarea, [contenteditable="true"]')]
        .filter((each) => each.checkVisibility())
        .map((each) => getComputedStyle(each).fontSize)`)
  for (const [path, control] of [
    ['/settings?section=account', 'Save Account'],
    ['/workflows', 'New workflow'],
    ['/agents', 'Clear builder chat'],
  ] as const) {
    await page.goto(site.deployment.origin + path)
    // Waits for a control of the page in question, as measuring earlier could miss its fields.
    await page.getByRole('button', { name: control }).waitFor()
    // As a set, many fields of the same size count as one entry. A page without any visible field
    // gives an empty set and fails, and `path` names the page in the message.
    expect(new Set(await sizes()), path).toEqual(new Set(['16px']))
  }
  await page.goto(`${site.deployment.origin}/files`)
  // The order matters: a folder has to be opened before what it contains can be clicked.
  for (const path of ['brand', 'brand/Words', 'brand/Words/How we write.md'])
    await page.locator(`[data-path="${path}"]`).click()
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  await page.getByLabel('Markdown editor').waitFor()
  expect(await sizes()).toEqual(['16px'])
})

it('offers what can be done with files and folders without a secondary click', async () => {
  const page = await enter('/files')
  await page.locator('[data-path="brand"]').click()
  await page.getByRole('button', { name: 'Actions for Words' }).click()
  await page.getByRole('menuitem', { name: 'Move to…' }).click()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('button', { name: 'Actions for Brand' }).click()
  await page.getByRole('menuitem', { name: 'New folder…' }).click()
  // Goes into the name field of the new folder, which has to have the focus by itself.
  await page.keyboard.type('Letters')
  await page.keyboard.press('Enter')
  await page.locator('[data-path="brand/Letters"]').waitFor()
})

it('takes an application off the rail without a secondary click', async () => {
  const page = await enter()
  const application = page.getByRole('button', { name: 'Open Launch board' })
  await application.click()
  await page.getByRole('heading', { name: 'Launch board' }).first().waitFor()
  // The first tap opened the application. On one that is already open, the same tap brings up its
  // menu.
  await application.click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await application.waitFor({ state: 'detached' })
})

it('offers a PDF as a file where the browser shows none', async () => {
  const page = await enter('/files')
  // Hides the browser's own value for the current document only, so from here the test moves on by
  // clicks and never loads the page again.
  await page.evaluate(`Object.defineProperty(navigator, 'pdfViewerEnabled', { value: false })`)
  for (const path of ['engineering', 'engineering/Launch', 'engineering/Launch/Certificate.pdf'])
    await page.locator(`[data-path="${path}"]`).click()
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Download', exact: true }).click()
  expect((await download).suggestedFilename()).toBe('Certificate.pdf')
})
