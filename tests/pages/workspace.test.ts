/*
 * Tests what surrounds the chat: notices when the network or the deployment fails, settings, the
 * panels and their edges, the theme, and addresses that lead nowhere. A test begins with `enter`,
 * which puts its page into the shared variable `page`; the helpers for pressing, dragging and
 * measuring read that variable when they are called. So they work only after `enter`, and two
 * tests of this file must not run at the same time. A second window is kept in the test that opens
 * it.
 */
import type { Page, Route } from 'playwright-core'
import { expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()
let page: Page
const enter = async (...how: Parameters<typeof site.enter>) => {
  page = await site.enter(...how)
}

const composer = () => page.getByRole('textbox', { name: 'Ask Loomwell' })
const press = (name: string) => page.getByRole('button', { name }).click()
async function openDocument() {
  await page.keyboard.press('Control+k')
  await page.keyboard.type('launch plan')
  await page.getByRole('option', { name: 'Launch plan.md' }).first().click()
}
/**
 * A panel without a box counts as 0 wide. Widths are rounded, as a box can have fractions of a
 * pixel.
 */
const widthOf = async (role: 'complementary' | 'region', name: string) =>
  Math.round((await page.getByRole(role, { name }).boundingBox())?.width ?? 0)

/** Drags the edge of a panel to a place in the window, by way of another. */
async function drag(handle: string, x: number) {
  const edge = await page.getByRole('button', { name: handle }).boundingBox()
  if (!edge) throw new Error(`${handle} is not on the page.`)
  await page.mouse.move(edge.x + edge.width / 2, 400)
  await page.mouse.down()
  // Goes 60 pixels too far in four moves and then back, so the panel has to follow the last place
  // and not add up the way.
  await page.mouse.move(x + 60, 400, { steps: 4 })
  await page.mouse.move(x, 400)
  await page.mouse.up()
}

it('loses nothing when a page cannot be loaded, and shows it once the network is back', async () => {
  // A window left by an earlier test could have the code of the recordings page already, and would
  // open it offline. A new one has to load it.
  await enter('/', { isNew: true })
  await composer().fill('Ask Ines about the plug')
  await page.context().setOffline(true)
  await press('Show recordings')
  await page.getByText('This page could not be loaded.').waitFor()
  await page.context().setOffline(false)
  await page.getByRole('heading', { name: 'Recordings', exact: true }).waitFor()
  await press('Show chats')
  expect(await composer().inputValue()).toBe('Ask Ines about the plug')
})

it('calls nobody offline whose deployment answers from the same machine', async () => {
  await enter()
  const notice = page.getByText('You’re offline')
  await page.evaluate(`(() => {
    Object.defineProperty(navigator, 'onLine', { configurable: true, value: false })
    dispatchEvent(new Event('offline'))
  })()`)
  // What must not appear cannot be waited for, so the notice gets a moment to come. The browser
  // merely says that it is offline; the deployment can be reached until `goDown`.
  await page.waitForTimeout(100)
  expect(await notice.count()).toBe(0)
  await site.deployment.goDown()
  await notice.waitFor()
  await site.deployment.comeBack()
  await notice.waitFor({ state: 'detached' })
})

it('tells whoever begins a chat that nobody would answer, until the deployment is back', async () => {
  await enter()
  const notice = page.getByRole('alert').filter({ hasText: 'Server could not be reached' })
  await site.deployment.goDown()
  await notice.waitFor()
  await site.deployment.comeBack()
  await notice.getByRole('button', { name: 'Retry' }).click()
  // Far less than the 30 seconds that Playwright waits by default: the notice has to go soon after
  // the press.
  await notice.waitFor({ state: 'detached', timeout: 3000 })
})

it('keeps the page as it is behind settings, and comes back to it', async () => {
  await enter()
  // A handle is this very element, where a locator would find a new one as well. If the chat were
  // built again after settings, the old element would be detached and not visible.
  const textbox = await composer().elementHandle()
  await press('Account menu')
  await page.getByRole('menuitem', { name: 'Settings' }).click()
  await page.getByRole('heading', { name: 'Settings' }).waitFor()
  expect(await composer().count()).toBe(0)
  await press('Close Settings')
  await composer().waitFor()
  expect(await textbox?.isVisible()).toBe(true)
})

it('closes settings by Escape while they load and as soon as they are there, and nothing behind them', async () => {
  await enter('/', { isNew: true })
  const reader = page.getByRole('complementary', { name: 'Document reader' })
  await openDocument()
  await reader.getByRole('heading', { name: 'Launch plan, first quarter', exact: true }).waitFor()
  // Set up before settings are opened. The request is caught and not answered, so settings go on
  // loading until `script.continue()`, even past the first Escape.
  const loading = new Promise<Route>((resolve) => page.route('**/SettingsPage*.js', resolve))
  const openSettings = async () => {
    await press('Account menu')
    await page.getByRole('menuitem', { name: 'Settings' }).click()
    await reader.waitFor({ state: 'hidden' })
  }
  await openSettings()
  const script = await loading
  await page.keyboard.press('Escape')
  await reader.waitFor()

  await openSettings()
  // No key from outside comes that early for sure.
  await page.evaluate(`new MutationObserver((_, observer) => {
    if (!document.querySelector('[aria-label="Settings"] [role="tab"]')) return
    observer.disconnect()
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }))
  }).observe(document.body, { childList: true, subtree: true })`)
  // The observer is in place by now, so its Escape comes as soon as the first tab is in the page.
  await script.continue()
  await reader.waitFor()
})

it('shows a document beside the chat when the page has no room for it', async () => {
  await enter()
  await press('Show recordings')
  await page.getByRole('heading', { name: 'Recordings', exact: true }).waitFor()
  await openDocument()
  await page.getByRole('complementary', { name: 'Document reader' }).waitFor()
})

it('gives the panels the width that people choose with pointer or keys, for good', async () => {
  await enter()
  await openDocument()
  // The sidebar begins at the left, so an edge at 380 makes it 380 wide. The reader ends at the
  // right of a window of 1280, so an edge at 840 leaves it 440.
  await drag('Resize sidebar', 380)
  await drag('Resize document reader', 840)
  expect(await widthOf('complementary', 'Primary navigation')).toBe(380)
  expect(await widthOf('complementary', 'Document reader')).toBe(1280 - 840)
  // ArrowLeft moves an edge 16 pixels to the left: the sidebar shrinks to 364, while the reader
  // grows to 456.
  await page.getByRole('button', { name: 'Resize sidebar' }).press('ArrowLeft')
  await page.getByRole('button', { name: 'Resize document reader' }).press('ArrowLeft')
  expect(await widthOf('complementary', 'Document reader')).toBe(1280 - 840 + 16)
  await page.reload()
  await composer().waitFor()
  expect(await widthOf('complementary', 'Primary navigation')).toBe(380 - 16)
})

it('keeps the edge of the list where people put it, on whatever page they go to', async () => {
  const middleOf = async (handle: string) => {
    const box = await page.getByRole('button', { name: handle }).boundingBox()
    return box && Math.round(box.x + box.width / 2)
  }
  await enter('/schedules')
  await drag('Resize Schedules', 400)
  // The edge was dragged once, on the schedules page, and is looked up here without another drag.
  // The name of the list goes to `expect` as the message that says which one failed.
  for (const [list, handle] of [
    ['Show spaces', 'Resize file browser sidebar'],
    ['Show recordings', 'Resize Recordings'],
    ['Show chats', 'Resize sidebar'],
  ] as const) {
    await press(list)
    expect(await middleOf(handle), list).toBe(400)
  }
  await page.goto(`${site.deployment.origin}/settings`)
  expect(await middleOf('Resize Settings')).toBe(400)
})

it('leads from a schedule that has started to the chat where it writes', async () => {
  await enter()
  const { data, events } = site.deployment
  const chat = data.chats.conversations.find(({ user_id }) => user_id === data.people[0]?.id)
  events.publish('notifications', 'schedule.fired', {
    schedule_id: 'trams',
    scheduled_for: new Date().toISOString(),
    title: 'Trams',
    conversation_id: chat?.id,
  })
  await page.getByText('Trams started').waitFor()
  await page.getByRole('button', { name: 'View', exact: true }).click()
  await page.getByRole('heading', { name: chat?.title }).waitFor()
})

it('shows every window in the theme that somebody chooses in one of them', async () => {
  await enter()
  // Opened in the same context, so both windows share what the browser stores.
  const other = await page.context().newPage()
  await other.goto(site.deployment.origin)
  await other.getByRole('button', { name: 'Switch to dark mode' }).waitFor()
  await press('Switch to dark mode')
  await other.getByRole('button', { name: 'Switch to light mode' }).waitFor()
  expect(await other.evaluate('document.documentElement.dataset.theme')).toBe('dark')

  // Words that are copied have the colours of paper all the same.
  await other.evaluate('getSelection().selectAllChildren(document.querySelector("h1"))')
  await other.keyboard.press('Control+c')
  const copied = await other.evaluate<string>(
    'navigator.clipboard.read().then(([item]) => item.getType("text/html")).then((html) => html.text())',
  )
  expect(copied).toContain('background-color: rgb(255, 255, 255)')
  await other.waitForFunction('document.documentElement.dataset.theme === "dark"')

  // Some gateways forbid the scripts and styles that stand in a page.
  await other.route(other.url(), async (route) => {
    const response = await route.fetch()
    // `default-src 'self'` lets in files from the deployment, but no script or style that stands
    // in the page itself. The theme has to be dark after the reload without those.
    const headers = { ...response.headers(), 'content-security-policy': "default-src 'self'" }
    await route.fulfill({ response, headers })
  })
  await other.reload()
  await other.getByRole('button', { name: 'Switch to light mode' }).waitFor()
  const ground = await other.evaluate('getComputedStyle(document.body).backgroundColor')
  expect(ground).toBe('rgb(21, 22, 20)')
})

// A lone `%` is no valid escape, and decoding it throws in JavaScript. `/dashboard/gone` can be
// decoded, but ends at the chat as well.
it.each(['/dashboard/%', '/dashboard/gone', '/100%'])('leads from %s to the chat', async (path) => {
  await enter(path)
  await composer().waitFor()
})

it('keeps its ground whatever page is opened', async () => {
  // Signed in, with nothing of the program loaded.
  await enter('/v1/health')
  const ground = () => page.evaluate('getComputedStyle(document.body).backgroundColor')
  for (const path of ['/workflows', '/agents', '/calendar', '/recordings', '/admin']) {
    await page.goto(site.deployment.origin + path)
    await page.getByRole('heading').first().waitFor()
    // This is what a transparent background computes to. Each `goto` loads the document anew, so
    // no colour is left over from the page before.
    expect(await ground(), path).not.toBe('rgba(0, 0, 0, 0)')
  }
})
