/*
 * Drives the calendar page in a browser against a fresh deployment filled with sample events.
 * Before each test the events are put in and the page is entered at the time of a shared clock, so
 * that tests can name fixed weekdays. They act through roles and labels, then look at the page, at
 * the focus, or straight at the data and traffic of the deployment. Faults on the deployment make
 * answers late or wrong, and the page's own clock is run forward in place of long waits.
 */
import { fillCalendar } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

/** It is always the same Tuesday morning, for the deployment and for the people. */
const ahead = Date.parse('2027-01-05T09:08:00Z') - Date.now()
/**
 * Adds a constant distance to real time: it says 09:08:00 UTC when the module loads and 09:08:10
 * ten seconds later. Timers need no shift, because a delay is equally long on both clocks. The
 * function that after returns cancels its timer.
 */
const clock = {
  now: () => Date.now() + ahead,
  after(ms: number, run: () => void) {
    const timer = setTimeout(run, ms)
    return () => clearTimeout(timer)
  },
}

const site = freshWebSite({ clock })
let page: Page

// The events have to be there before the page asks for them, and the page gets its time from the
// same clock, so that both sides agree on what today is.
beforeEach(async () => {
  fillCalendar(site.deployment)
  page = await site.enter('/calendar', { time: clock.now() })
})

const event = (name: string | RegExp) => page.getByRole('button', { name }).first()
const view = (name: string) => page.getByRole('radio', { name }).click()
/** The page renews the sign-in first, three days later. Whoever leaves it before the answer has none. */
const signedIn = () => page.getByRole('radio', { name: 'Week' }).waitFor()
const calendar = (name: string) => page.getByRole('checkbox', { name })
const details = () => page.getByLabel('Calendar event details')

it('keeps on screen what people have asked for, with the details of an event, when it looks again', async () => {
  site.deployment.data.calendar.pageSize = 3
  await signedIn()
  await page.reload()
  await view('Week')
  await page.getByRole('button', { name: 'Load more events' }).click()
  await event(/^Price list sign-off/).click()
  const { requests } = site.deployment.traffic
  const before = requests.length
  // Half a minute passes at once for the page's timers. The array of requests is the live one, so
  // its length shows whether the page has really asked again before the details are checked.
  await page.clock.runFor(31_000)
  await expect.poll(() => requests.length).toBeGreaterThan(before + 10)
  await details().getByRole('heading', { name: 'Price list sign-off' }).waitFor()
})

it('gives the focus back to the event whose details are closed', async () => {
  await view('Week')
  await event(/^Packaging photos/).focus()
  await page.keyboard.press('Enter')
  await page.keyboard.press('Escape')
  await details().waitFor({ state: 'detached' })
  const focused = await page.evaluate('document.activeElement.getAttribute("aria-label")')
  expect(focused).toMatch(/^Packaging photos/)
})

it('shows the details of an event below its day where there is no room beside it', async () => {
  await page.setViewportSize({ width: 900, height: 640 })
  await view('Today')
  await event(/Packaging photos/).click()
  const day = await page.getByLabel('Calendar agenda').boundingBox()
  // The same left edge and width as the agenda put the details into its column, not next to it.
  await expect.poll(() => details().boundingBox()).toMatchObject({ x: day?.x, width: day?.width })
})

it('brings those details into view where text is four times as large, and they begin outside the window', async () => {
  // A window of 1280 by 800 has this much room left at four times the size: 1280 / 4 = 320 and 800
  // / 4 = 200.
  await page.setViewportSize({ width: 320, height: 200 })
  await view('Today')
  await event(/Packaging photos/).click()
  const close = page.getByRole('button', { name: 'Close event details' })
  await expect.poll(async () => (await close.boundingBox())?.y).toBeLessThan(100)
})

it('leaves a narrow window to the days, with everything else behind a button', async () => {
  const usual = page.viewportSize() ?? expect.unreachable()
  await page.setViewportSize({ width: 900, height: 640 })
  const opener = page.getByRole('button', { name: 'Your calendars', exact: true })
  const agenda = page.getByLabel('Calendar agenda')
  expect((await agenda.boundingBox())?.width).toBeGreaterThan(800)
  await opener.click()
  await page.keyboard.press('Tab')
  await calendar('Work').waitFor()
  await page.keyboard.press('Escape')
  await calendar('Work').waitFor({ state: 'hidden' })
  const focused = await page.evaluate('document.activeElement.getAttribute("aria-label")')
  expect(focused).toBe('Your calendars')
  await opener.click()
  // Choosing a day closes the panel just as Escape does. The fixed clock stands on Tuesday,
  // January 5, so this Thursday is in the same week.
  await page.getByRole('button', { name: /^Thursday, January 7/ }).click()
  await calendar('Work').waitFor({ state: 'hidden' })
  await page.setViewportSize(usual)
  await calendar('Work').waitFor()
})

it('hides calendars at once, however quickly people choose, and shows one again that could not be changed', async () => {
  await view('Week')
  // No change is answered until release is called. The second choice is therefore made while the
  // first is still open, and the event has to go without any answer.
  const release = site.deployment.faults.hold({ method: 'PATCH' })
  await calendar('Work').click()
  await calendar('Private').click()
  await event(/^Lunch with Ines/).waitFor({ state: 'detached' })
  release()
  const selected = () =>
    site.deployment.data.calendar.sources.filter((each) => each.selected).map(({ name }) => name)
  // Private was chosen last, so the test waits for that change to arrive and then expects the
  // earlier one to be there too.
  await expect.poll(selected).not.toContain('Private')
  expect(selected()).not.toContain('Work')

  site.deployment.faults.add({ method: 'PATCH', answer: { status: 500 } })
  await calendar('Launch team').click()
  await page.getByText('Could not update your calendar.').waitFor()
  // The event and the tick both come back, so a refused change is undone in the list as well as on
  // the page.
  await event(/^Packaging photos/).waitFor()
  expect(await calendar('Launch team').isChecked()).toBe(true)
})

const message = () => page.getByLabel('Message Calendar')
const openConversation = () => page.getByRole('button', { name: /^Open Calendar conv/ }).click()
const toPage = (name: string) => page.getByRole('button', { name: `Show ${name}` }).click()

it('leaves people their chat, and everything that they have begun to write', async () => {
  await signedIn()
  await page.goto(site.deployment.origin)
  const chat = page.getByRole('textbox', { name: 'Ask Loomwell' })
  await chat.fill('Half a sentence')
  await toPage('calendar')
  await openConversation()
  await message().fill('What is on tomorrow?')
  await page.keyboard.press('Enter')
  await page.getByText('stands in your calendar').waitFor()
  await message().fill('Half a question')
  // Makes the page believe that its window was left and entered again; the draft has to outlast
  // whatever it does then.
  await page.evaluate("dispatchEvent(new Event('blur')); dispatchEvent(new Event('focus'))")
  await toPage('chats')
  await chat.waitFor()
  expect(await chat.inputValue()).toBe('Half a sentence')
  expect(await page.getByText('stands in your calendar').count()).toBe(0)
  await toPage('calendar')
  await openConversation()
  // Typed without touching the field first: opening the conversation must focus it, with the caret
  // behind the draft.
  await page.keyboard.type(' and its end')
  expect(await message().inputValue()).toBe('Half a question and its end')
})

it('moves an event once, although the answer is lost and the page is loaded again', async () => {
  const { data } = site.deployment
  // Joins id and start, so a moved event gives a text that was not there before. One move makes
  // one new text, and a copy under another id would make a second.
  const starts = () => data.calendar.events.map(({ id, start_at }) => `${id} ${start_at}`)
  const before = starts()
  await view('Week')
  await openConversation()
  await message().fill('Move my 3pm to Friday silence')
  await page.keyboard.press('Enter')
  await expect.poll(() => starts().filter((each) => !before.includes(each)).length).toBe(1)
  // The move has already reached the data by now. Running the page's clock on makes it give up
  // waiting for the answer, which leaves a message that failed on the page but worked in the
  // deployment.
  await page.clock.runFor(16_000)
  await page.getByText('Loomwell did not answer.').first().waitFor()
  await page.getByRole('button', { name: 'Retry sending' }).waitFor()
  await page.reload()
  await openConversation()
  await page.getByText('is now on Friday').waitFor()
  // One bubble after the reload means that the question was not sent or drawn a second time.
  expect(await page.locator('.user-bubble', { hasText: 'Move my 3pm to Friday' }).count()).toBe(1)
  await page
    .getByRole('group', { name: /^Friday/ })
    .getByRole('button', { name: /^Maria/ })
    .waitFor()
  expect(starts().filter((each) => !before.includes(each))).toHaveLength(1)
})
