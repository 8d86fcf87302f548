/*
 * Drives the website in a browser under conditions that people with low vision choose: a window of
 * 320 by 200 pixels, forced colours, or a larger standard font. The tests share one site, but each
 * enters it in a browser of its own, so a changed window, medium or font size doesn't reach the
 * next test. Most steps press keys and then ask where the focus is, since in a small window the
 * list and the chosen thing replace each other and the focus has to follow.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()
/** In a browser of its own, which the next test doesn't get. */
const enter = (path: string) => site.enter(path, { isNew: true })

/** What lies outside the window at its right. Nobody can scroll there but in tables and rows of tabs. */
const controlsOutside = (page: Page) =>
  page.evaluate<string[]>(`
    [...document.querySelectorAll('button, a, input, textarea, select, h1, h2')]
      .filter((each) => each.checkVisibility({ visibilityProperty: true }))
      .filter((each) => !each.closest('table, .tabs-list'))
      .filter((each) => each.getBoundingClientRect().right > innerWidth)
      .map((each) => each.ariaLabel ?? each.textContent)`)

// A window of 1280 by 800 that is enlarged four times leaves the page 320 by 200 pixels, which is
// what the test sets directly.
it('fits a small window whose text is four times as large, and scrolls only up and down', async () => {
  const page = await enter('/schedules')
  await page.setViewportSize({ width: 320, height: 200 })
  await page.getByRole('button', { name: /^Launch overview/ }).click()
  await page.getByRole('button', { name: 'Edit schedule' }).click()
  // controlsOutside looks once and doesn't wait. Without this line it could measure the page
  // before the form is there, and find nothing wrong.
  await page.getByRole('button', { name: 'Save changes' }).waitFor()
  expect(await controlsOutside(page)).toEqual([])

  for (const [path, control] of [
    ['/settings?section=account', 'Save Account'],
    ['/workflows', 'New workflow'],
    ['/agents', 'Clear builder chat'],
  ] as const) {
    await page.goto(site.deployment.origin + path)
    await page.getByRole('button', { name: control }).waitFor()
    expect(await controlsOutside(page), path).toEqual([])
    // Catches what controlsOutside doesn't ask for, such as a wide paragraph or picture: anything
    // that makes the page scroll sideways raises scrollWidth above the 320 of the window.
    expect(await page.evaluate('document.scrollingElement.scrollWidth'), path).toBe(320)
  }
})

it('shows what is chosen in place of its list where there is no room for both, and leads back', async () => {
  const page = await enter('/schedules')
  // viewportSize() is null where a browser has no fixed size, hence the second choice.
  const usual = page.viewportSize() ?? { width: 1280, height: 720 }
  await page.setViewportSize({ width: 320, height: 200 })
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  // Tells the label of the focused element, or else its text. It is polled below because the focus
  // moves only after the page has drawn the other view.
  const focused = () =>
    page.evaluate<string>(`
    document.activeElement.ariaLabel ?? document.activeElement.textContent`)

  await button(/^Launch overview/).press('Enter')
  await expect.poll(focused).toBe('Back to Schedules')
  // count() doesn't wait. The focus has already reached the button that leads back, so the list
  // must be gone by now.
  expect(await button(/^Launch overview/).count()).toBe(0)
  await page.keyboard.press('Enter')
  await expect.poll(focused).toMatch(/^Launch overview/)
  // Opens the schedule a second time, so that the browser's own way back is tried as well as the
  // button.
  await page.keyboard.press('Enter')
  await expect.poll(focused).toBe('Back to Schedules')
  await page.goBack()
  await expect.poll(focused).toMatch(/^Launch overview/)

  await page.goto(`${site.deployment.origin}/settings?section=account`)
  await page.getByLabel('Name', { exact: true }).fill('Maria L.')
  await page.setViewportSize(usual)
  // Makes sure that the wide layout has really been drawn before the window shrinks again. The
  // name typed above has to survive both changes.
  await page.getByRole('tab', { name: 'Account' }).waitFor()
  await page.setViewportSize({ width: 320, height: 200 })
  await button('Back to Settings').press('Enter')
  await expect.poll(focused).toBe('Account')
  // The arrow keys lead through the list, which stays until a section is pressed.
  for (const key of ['ArrowDown', 'ArrowUp', 'Enter']) await page.keyboard.press(key)
  // Down and up cancel each other out, so Enter opens the same section again, with the typed name
  // still in its field.
  await expect.poll(focused).toBe('Back to Settings')
  const name = page.getByLabel('Name', { exact: true })
  expect(await name.inputValue()).toBe('Maria L.')
  // One key closes no half-filled form: it leads to the list first.
  await name.fill('M. Lindqvist')
  await name.press('Escape')
  await expect.poll(focused).toBe('Account')
})

it('shows a chosen run of an agent in place of all runs, and these in place of the agents', async () => {
  const page = await enter('/agents')
  await page.setViewportSize({ width: 320, height: 200 })
  await page.getByRole('button', { name: /^Agent Runs/ }).press('Enter')
  const runs = page.getByRole('region', { name: 'Agent Runs list' }).getByRole('button')
  await runs.last().press('Enter')
  // The locator is looked up anew at each use, so this waits until the list has given way. The
  // isVisible() that follows doesn't wait by itself.
  await runs.first().waitFor({ state: 'hidden' })
  expect(await page.getByRole('heading', { name: 'Researcher' }).isVisible()).toBe(true)
  await page.getByRole('button', { name: 'Back to Agent Runs' }).press('Enter')
  // The focus returns to the very run that was opened, not merely to the list.
  await expect.poll(() => runs.last().evaluate((run) => run.matches(':focus'))).toBe(true)
  await page.keyboard.press('Escape')
  const toggle = page.getByRole('button', { name: /^Agent Runs/ })
  await expect.poll(() => toggle.evaluate((button) => button.matches(':focus'))).toBe(true)
})

it('brings a chosen blueprint into view', async () => {
  const page = await enter('/')
  await page.setViewportSize({ width: 320, height: 200 })
  await page.keyboard.press('Control+k')
  await page.keyboard.type('blueprint')
  await page.getByRole('option', { name: 'Open Blueprint library' }).click()
  await page.getByRole('button', { name: /^First thirty days/ }).press('Enter')
  const title = page.getByRole('heading', { name: 'First thirty days' })
  // The window is 200 pixels high, so a top edge above 180 leaves more than 20 pixels for the
  // title. While there is no title the value is undefined, and the poll goes on.
  await expect.poll(async () => (await title.boundingBox())?.y).toBeLessThan(180)
})

it('shows whether a switch is on in the few colours that people have chosen for all programs', async () => {
  const page = await enter('/settings?section=chat')
  await page.emulateMedia({ forcedColors: 'active', reducedMotion: 'reduce' })
  const toggle = page.getByRole('button', { name: 'Show thinking' })
  // The click leaves the pointer on the switch. Hovering beforehand gives both pictures the same
  // hover style, so that only the changed state can make them differ.
  await toggle.hover()
  const before = await toggle.screenshot()
  const state = await toggle.getAttribute('aria-pressed')
  await toggle.click()
  await expect.poll(() => toggle.getAttribute('aria-pressed')).not.toBe(state)
  expect(before.equals(await toggle.screenshot())).toBe(false)
})

it('follows the text size of the browser', async () => {
  const page = await enter('/settings?section=general')
  const heading = page.getByRole('heading', { name: 'Appearance' })
  const height = async () => (await heading.boundingBox())?.height ?? 0
  const usual = await height()
  const browser = await page.context().newCDPSession(page)
  await browser.send('Page.setFontSizes', { fontSizes: { standard: 24 } })
  await page.reload()
  await heading.waitFor()
  // The standard size is usually 16 pixels, and 24 is 1.5 times that: a heading 20 pixels high
  // should now have 30. With 0 digits the check allows a difference of less than half a pixel.
  expect(await height()).toBeCloseTo(usual * 1.5, 0)
})
