/*
 * Drives the list of chats and projects in a real browser page, and compares what its groups show
 * with what the sample deployment holds. Before each test the conversations of the deployment are
 * replaced by the titles in `CHATS`, so the tests can rely on names and order. A test then calls
 * `enter`, which sets the shared `page`; the small helpers below read that variable, so none of
 * them works earlier. Some tests change the deployment directly, through its data or its faults,
 * and wait for the page to follow.
 */
import { askForReview } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

/** Keeps what the system would show outside the window. */
const RECORD_NOTICES = `
  globalThis.Notification = class Notice {
    static permission = 'granted'
    static shown = []
    constructor(title, { body }) {
      Notice.shown.push(Object.assign(this, { title, body }))
    }
    close() {}
  }`

/** Outside every project, the newest first. The list begins with five. */
const CHATS = [
  'Summary of the supplier call',
  'What other lamps promise',
  'Rewrite onboarding mail',
  'Travel rules for the Porto trip',
  'Names for the third lamp',
  'Who repairs the old one',
  'Photos for the catalogue',
]

const site = freshWebSite()
let page: Page
beforeEach(() => {
  const { chats, people } = site.deployment.data
  const maria = people[0] ?? expect.unreachable()
  // Empties the array in place, so that other holders of the same array see it empty too.
  chats.conversations.length = 0
  CHATS.forEach((title, days) => {
    // The index counts as days of age: the first title is dated now, the third 2 * 24 * 3,600,000
    // = 172,800,000 ms earlier. Without these dates all the chats would be about equally old and
    // their order would depend on milliseconds.
    const written = new Date(Date.now() - days * 24 * 3_600_000)
    chats.start({ title }, maria).updated_at = written.toISOString()
  })
})

/** Opens the workspace once `prepare` has made the window what it has to be. */
async function enter(prepare?: (window: Page) => Promise<unknown>) {
  page = await site.enter('/', {
    async prepare(window) {
      await prepare?.(window)
      // An init script runs in each new document before the scripts of the page, so the workspace
      // finds the recording class from the start, also after a reload.
      return window.addInitScript(RECORD_NOTICES)
    },
  })
}

/**
 * A string matches any part of a name, whatever its case: 'General' also finds 'New chat in
 * General'. That is why `press` takes the first match, and why some tests pass a pattern that is
 * tied to the beginning.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name })
const press = (name: string | RegExp) => button(name).first().click()
const choose = (name: string) => page.getByRole('menuitem', { name }).click()
const composer = () => page.getByRole('textbox', { name: 'Ask Loomwell' })

/** The titles of the chats that a group shows, without their dates and marks. */
const chatsIn = (group: string) =>
  page.getByRole('list', { name: group }).locator('.conversation-title').allTextContents()

it('sorts chats into projects from the keyboard, for good', async () => {
  await enter()
  await press('New project')
  await page.keyboard.press('Enter')
  // An empty name is refused with this message. The field has to keep the focus, since the next
  // keys are typed without a click.
  await page.getByText('Enter a project name.').waitFor()
  await page.keyboard.type('Answers')
  await page.keyboard.press('Enter')
  await button('New chat in Answers').waitFor()

  await press('Actions for Rewrite onboarding mail')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Welcome, reseller')
  await page.keyboard.press('Enter')
  // `chatsIn` reads the page once, without waiting, and gives an empty list for a group that is
  // folded or not there yet. After an action it therefore has to be polled.
  await expect.poll(() => chatsIn('General')).toContain('Welcome, reseller')
  await press('Actions for Welcome, reseller')
  await choose('Answers')
  await expect.poll(() => chatsIn('General')).not.toContain('Welcome, reseller')
  // The row has moved to another group, and the focus has to be within a row still, or keyboard
  // users would lose their place.
  expect(await page.locator('.conversation-row:focus-within').count()).toBe(1)

  await page.reload()
  await expect.poll(() => chatsIn('Answers')).toEqual(['Welcome, reseller'])

  const openInstructions = async () => {
    await press('Actions for Answers')
    await choose('Project instructions')
  }
  await openInstructions()
  await page.keyboard.type('Answer in two sentences.')
  // Escape must not lose what was typed: the second opening has to show the same sentence.
  await page.keyboard.press('Escape')
  await openInstructions()
  const instructions = page.getByRole('textbox', { name: 'Project instructions' })
  expect(await instructions.inputValue()).toBe('Answer in two sentences.')
  await button('Cancel').click()

  await press('Actions for Answers')
  await choose('Delete')
  // More than one button can have 'Delete' in its name; the one that confirms comes last in the
  // document.
  await button('Delete').last().click()
  // Deleting a project sets its chats free instead of deleting them with it.
  await expect.poll(() => chatsIn('General')).toContain('Welcome, reseller')
})

it('keeps a chat and says why when it cannot be deleted', async () => {
  await enter()
  const deleteSummary = async () => {
    await press('Actions for Summary of the supplier call')
    await choose('Delete')
    await button('Delete').last().click()
  }
  // No `times` is given here, and the second attempt below is expected to succeed, so this fault
  // has to be used up by the first DELETE.
  site.deployment.faults.add({ method: 'DELETE', answer: { status: 503 } })
  await deleteSummary()
  await page.getByText(/^The chat could not be deleted\./).waitFor()
  expect(await chatsIn('General')).toContain('Summary of the supplier call')
  await deleteSummary()
  await expect.poll(() => chatsIn('General')).not.toContain('Summary of the supplier call')
})

it.each([
  ['/v1/chat-projects', 'Your projects could not be loaded.'],
  ['/v1/chat-conversations', 'Your chats could not be loaded.'],
])('says what is missing while %s fails, and brings it back', async (path, message) => {
  // Fails without end until the returned function is called, so it doesn't matter how often the
  // page asks.
  const answer = site.deployment.faults.add({ path, times: Infinity, answer: { status: 503 } })
  await enter()
  await page.getByText(message).waitFor()
  // A list that failed to load must not pass for an empty one.
  expect(await page.getByText('No chats').count()).toBe(0)
  await press('Retry')
  // The fault ends only after the click, and no other click follows: the page has to recover from
  // here by itself.
  answer()
  await button('New chat in Brand refresh').waitFor()
  await expect.poll(() => chatsIn('General')).toContain('Travel rules for the Porto trip')
  expect(await page.getByText('could not be loaded').count()).toBe(0)
})

it('shows older chats on demand, and which of them hold something unsent', async () => {
  await enter()
  const known = await chatsIn('General')
  await press('Load more')
  await expect.poll(async () => (await chatsIn('General')).length).toBeGreaterThan(known.length)

  await press(/^Travel rules/)
  await composer().fill('What about the tram?')
  // The chat that is open gets no mark for its own draft. The mark appears once another chat has
  // taken its place.
  expect(await page.getByLabel('Unsent draft').count()).toBe(0)
  await press(/^What other lamps promise/)
  await page.getByLabel('Unsent draft').waitFor()
})

it('lists a chat that somebody begins to write, but pushes nothing away from under the pointer', async () => {
  await enter()
  await press('New chat in General')
  const before = await chatsIn('General')
  await composer().fill('/')
  // Puts the pointer over the list. `fill` doesn't move it, so it stays there while the text
  // changes.
  await page.getByRole('region', { name: 'Projects' }).hover()
  await composer().fill('Which tram goes to the fair?')
  // A poll would succeed at once on a list that has not changed yet. The pause gives a wrong
  // change the time to show.
  await page.waitForTimeout(100)
  expect(await chatsIn('General')).toEqual(before)
  await composer().hover()
  await expect.poll(() => chatsIn('General')).toContain('Which tram goes to the fair?')
})

it('is one stop for Tab, with arrow keys to every chat and what can be done with it', async () => {
  await enter()
  const focused = () =>
    page.evaluate<string>(
      'document.activeElement.getAttribute("aria-label") ?? document.activeElement.textContent',
    )
  await button('New project').focus()
  // The first Tab enters the list and the second has to leave it. If each chat were a stop of its
  // own, the focus would still be among them.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Tab')
  expect(await focused()).toBe('Resize sidebar')

  await page.keyboard.press('Shift+Tab')
  await page.keyboard.press('Home')
  expect(await focused()).toBe('General')
  const [first] = await chatsIn('General')
  await page.keyboard.press('ArrowDown')
  expect(await focused()).toContain(first)
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Enter')
  await page.getByRole('menuitem', { name: 'Rename' }).waitFor()
  await page.keyboard.press('Escape')
  expect(await focused()).toBe(`Actions for ${first}`)
  // From the actions button back to the left: by the third step the group is folded, so no title
  // is left to read.
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.press('ArrowLeft')
  expect(await chatsIn('General')).toEqual([])
})

it('unfolds the group in which somebody has just begun a chat', async () => {
  await enter()
  await press('General')
  await page.goto(site.deployment.origin)
  // Waits for the sidebar first, as a page that is still loading would give an empty list too. The
  // group has to be folded still, although the page was loaded anew.
  await button('New chat in General').waitFor()
  expect(await chatsIn('General')).toEqual([])
  await composer().fill('Who paints the third lamp?')
  await page.keyboard.press('Enter')
  await expect.poll(() => chatsIn('General')).toContain('Who paints the third lamp?')
})

it('marks a chat that waits for its person, or has failed, in every window', async () => {
  await enter()
  // The default is looked up at each call, so it is the `page` of the running test.
  const mark = (label: string, on = page) => on.getByRole('img', { name: label })
  await press('New chat in General')
  await composer().fill('approve rule')
  await page.keyboard.press('Enter')
  await mark('Chat is waiting for approval').waitFor()

  const elsewhere = await site.enter()
  await mark('Chat is waiting for approval', elsewhere).waitFor()
  await elsewhere.close()
  await button('Decline').click()
  await mark('Chat is waiting for approval').waitFor({ state: 'detached' })

  await press('New chat in General')
  await composer().fill('fail')
  await page.keyboard.press('Enter')
  await button(/^fail Chat is streaming/).waitFor()
  // Leaves the chat while it is streaming, so that its failure has to reach the list without the
  // chat being open.
  await press('New chat in General')
  await button(/^fail Chat has an error/).waitFor()
})

it('leads to the calendar only while an account can be read', async () => {
  await enter()
  await button('Show calendar').waitFor()
  const [account] = site.deployment.data.connections
  if (account) account.reconnect_required = true
  // The data was changed without telling the page. The focus event is its occasion to look again.
  await page.evaluate(`dispatchEvent(new Event('focus'))`)
  await button('Show calendar').waitFor({ state: 'detached' })
})

it('alerts once to a workflow that waits, and leads once to its review', async () => {
  await enter()
  const { inbox, people } = site.deployment.data
  const [maria] = people
  if (!maria) throw new Error('The sample needs people.')
  const notices = () => page.evaluate('Notification.shown.map(({ title, body }) => [title, body])')
  const unread = inbox.of(maria).filter(({ read_at }) => !read_at).length

  const run = askForReview(site.deployment, maria, 'Price list')
  // The same notice once more, as it comes after a socket was lost.
  inbox.send(maria, maria, { body: '', ...run.waits[0]?.notice, id: 'again' })
  // Both entries count, so 3 unread before would be 5 now. Waiting for the number also makes sure
  // that the second notice has arrived before the alerts are counted.
  await button(`Inbox, ${unread + 2} unread`).waitFor()
  await expect
    .poll(notices)
    .toEqual([
      ['Workflow: Price list', 'Your response is needed. Open Inbox to review and continue.'],
    ])
  // Nothing visible was opened that could be clicked, so the handler that the page has set is
  // called directly.
  await page.evaluate('Notification.shown[0].onclick()')
  await page.waitForURL('**/inbox')
  expect(await page.evaluate('history.state.state.workflowReview')).toMatchObject({ runId: run.id })
  expect(await notices()).toHaveLength(1)

  await press('Close review')
  await press(/^Account menu/)
  await choose('Settings')
  // Closing the settings leads back to the inbox, and this return must not open the review a
  // second time.
  await press('Close settings')
  await page.getByRole('heading', { name: 'Inbox' }).waitFor()
  expect(await button('Close review').count()).toBe(0)
})

it('opens menus at their buttons also for people who read larger text', async () => {
  await enter((window) => window.evaluate(`localStorage.setItem('loomwell.fontSize', 'l')`))
  const trigger = button('Actions for Brand refresh')
  await trigger.click()
  const [anchor, menu] = await Promise.all([
    trigger.boundingBox(),
    page.getByRole('menu').boundingBox(),
  ])
  if (!anchor || !menu) throw new Error('The menu is not on the page.')
  // The right edges have to meet, and the menu begins 6 pixels below its button: a button at y 100
  // with a height of 24 puts it at 130. Rounding absorbs fractions of pixels.
  expect(Math.round(menu.x + menu.width)).toBe(Math.round(anchor.x + anchor.width))
  expect(Math.round(menu.y)).toBe(Math.round(anchor.y + anchor.height + 6))
})

it('shows the chats in place of the chat on a page as narrow as a phone', async () => {
  await enter((window) => window.setViewportSize({ width: 390, height: 800 }))
  expect(await button('General').count()).toBe(0)
  await press('Show chats')
  await press(/^What other lamps promise/)
  await page.getByRole('heading', { name: 'What other lamps promise' }).waitFor()
  expect(await button('General').count()).toBe(0)
})
