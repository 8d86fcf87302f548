/*
 * Tests the inbox from its list to the replies and reviews that open from it, with requests that
 * fail, are refused or find no network. Requests of the page are recorded with their bodies, so
 * that a repeated one can be compared with the first, and the deployment's conversations tell how
 * often a message has arrived. Other tests follow the keyboard through the list, the unread badge,
 * an alert of the system and the age of a message. Messages and reviews from others are made in
 * the deployment directly while the page is open.
 */
import { askForReview } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()
let page: Page
/** What the page has sent, with the address. */
let sent: [url: string, body: string | null][]
beforeEach(async () => {
  sent = []
  page = await site.enter('/inbox')
  // Listens from here on, so what the page asked for while it opened is not in the list.
  page.on('request', (request) => sent.push([request.url(), request.postData()]))
})

/**
 * With a pattern, exact has no effect, which is why some names below carry their own ^ and $.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const field = () => page.getByRole('textbox', { name: 'Ask Loomwell' })
const bodiesTo = (address: RegExp) =>
  sent.filter(([url]) => address.test(url)).map(([, body]) => body)
/**
 * Looks through all conversations, as a follow-up may open a new one; the length of the result
 * counts the arrivals.
 */
const said = (text: string) =>
  site.deployment.data.chats.conversations
    .flatMap(({ messages }) => messages)
    .filter(({ role, content }) => role === 'user' && content === text)

it('goes on from the result of a workflow once, although the first try fails', async () => {
  const forks = /\/result\/forks/
  await button(/Workflow: Weekly stock/).click()
  // Fails one request: the first Enter gets the 503, the second goes through.
  site.deployment.faults.add({ path: forks, answer: { status: 503 } })
  await field().fill('Who orders more?')
  await page.keyboard.press('Enter')
  await page
    .getByText(
      'The follow-up conversation could not be opened. Try again; your message has been kept.',
    )
    .waitFor()
  expect(await field().inputValue()).toBe('Who orders more?')

  await page.keyboard.press('Enter')
  // First waits for the notice to appear. Waiting just for its end could succeed before the
  // sending has begun.
  await page.getByText('Sending follow-up…').waitFor()
  await page.getByText('Sending follow-up…').waitFor({ state: 'detached' })
  expect(await field().inputValue()).toBe('')
  expect(said('Who orders more?')).toHaveLength(1)
  const [first, ...others] = bodiesTo(forks)
  // Equal to a list of one: exactly two requests were made, and the second had the same body as
  // the first.
  expect(others).toEqual([first])
})

it('keeps a reply until it has arrived, also when the preview is closed and the network gone', async () => {
  await button(/Scheduled: Launch overview/).click()
  await field().fill('Remind Tomás')
  // Closed before anything is sent; the text has to be in the field again when the same entry is
  // reopened.
  await button('Close conversation preview').click()
  await button(/Scheduled: Launch overview/).click()
  await expect.poll(() => field().inputValue()).toBe('Remind Tomás')

  const setOffline = (isOffline: boolean) => page.context().setOffline(isOffline)
  await setOffline(true)
  // On a busy machine, the next request may still get through; a reply then waits for its connection.
  await expect.poll(() => page.evaluate(`fetch('/').then(() => true, () => false)`)).toBe(false)
  await field().press('Enter')
  await page.getByRole('alert').first().waitFor()
  expect(await field().inputValue()).toBe('Remind Tomás')
  await setOffline(false)
  await field().press('Enter')
  // Closes the preview right after Enter, while the reply may still be on its way. It must arrive
  // nonetheless, and once.
  await button('Close conversation preview').click()
  await expect.poll(() => said('Remind Tomás').length).toBe(1)
  await button(/Scheduled: Launch overview/).click()
  await expect.poll(() => field().inputValue()).toBe('')
})

it('lets people write their response to a review, whatever fails around it', async () => {
  await button(/Workflow: Reseller price list/).click()
  const words = page.getByRole('textbox', { name: 'Your response' })
  await words.fill('Round the')
  const { faults } = site.deployment
  // The pattern ends at "/review", so requests to "/review-response" are not hit. The high count
  // makes repeated tries fail too, until clear() ends it.
  faults.add({ path: /\/review$/, times: 1000, answer: { status: 503 } })
  await button('Retry review').waitFor()
  // Sent to the focus rather than to the field: the failure must have taken away neither the caret
  // nor "Round the".
  await page.keyboard.type(' small prices.')
  expect(await words.inputValue()).toBe('Round the small prices.')
  // The words are there, but without the review itself there is nothing they could answer.
  expect(await button('Change it first').isDisabled()).toBe(true)
  faults.clear()
  await button('Retry review').waitFor({ state: 'detached' })

  // What is refused would be refused again: another response can be tried.
  faults.add({ path: /review-response$/, answer: { status: 403 } })
  await button('Change it first').click()
  await page.getByText(/^Your response was not accepted/).waitFor()
  expect(await words.inputValue()).toBe('Round the small prices.')
  expect(await button('Send it').isEnabled()).toBe(true)
})

it('sends the response to a review again exactly as it was', async () => {
  await button(/Workflow: Reseller price list/).click()
  const words = page.getByRole('textbox', { name: 'Your response' })
  await words.waitFor()
  // This response needs words to go with it, so it can be pressed once the field is filled.
  expect(await button('Change it first').isDisabled()).toBe(true)
  await words.fill('Round the small prices.')
  // A 503 leaves open whether the response has arrived. Unlike after a refusal with 403, the other
  // response stays disabled and the same one can be retried.
  site.deployment.faults.add({ path: /review-response$/, answer: { status: 503 } })
  await button('Change it first').click()
  await page.getByText(/^Your response could not be confirmed/).waitFor()
  expect(await button('Send it').isDisabled()).toBe(true)
  await button('Retry: Change it first').click()
  await page.getByText(/^Response submitted · /).waitFor()
  const [first, ...others] = bodiesTo(/review-response/)
  // One retry, with the same body as the first try.
  expect(others).toEqual([first])

  // The workflow writes the list anew, and asks once more.
  await button('Open current review').click()
  await words.waitFor()
})

it('is read from the keyboard, and empties the badge only when nothing is unread', async () => {
  await button(/Workflow: Reseller price list/).click()
  await button('Close review').click()
  // Closing the review gives the focus back to the entry that it was opened from.
  expect(await page.locator(':focus').innerText()).toContain('Reseller price list')
  /** Among those that can be opened. */
  const focusedPlace = () =>
    page.evaluate(`[...document.querySelectorAll('[data-notification] [data-list-entry]')]
      .indexOf(document.activeElement)`)
  // Places count from 0, and -1 would mean that the focus is on none of these entries.
  await page.keyboard.press('Home')
  expect(await focusedPlace()).toBe(0)
  await page.keyboard.press('ArrowDown')
  expect(await focusedPlace()).toBe(1)

  // A reminder of a meeting has no name to press: the keyboard goes on below it.
  const reminder = page.getByRole('article').filter({ hasText: 'Open Calendar' }).first()
  // The following axis takes what comes after the reminder in the document and leaves out what is
  // inside it; the first match is the next entry down.
  const below = reminder.locator('xpath=following::*[@data-list-entry]').first()
  // Read before the key is pressed, because the locators search anew each time and could find
  // another reminder afterwards.
  const next = await below.innerText()
  await reminder.getByRole('button', { name: 'Mark read' }).press('Enter')
  await expect.poll(() => page.locator(':focus').innerText()).toBe(next)

  await button(/^Inbox, \d+ unread$/).waitFor()
  await button('Mark all read').click()
  await button('Mark all read').waitFor({ state: 'detached' })
  // With nothing unread the name is just "Inbox", without a number; one new message makes it
  // "Inbox, 1 unread".
  await button(/^Inbox$/).waitFor()
  const [maria, ines] = site.deployment.data.people
  if (!maria || !ines) throw new Error('The team is not there.')
  site.deployment.data.inbox.send(maria, ines, { body: 'One more thing.' })
  await page.getByText('One more thing.').waitFor()
  await button('Inbox, 1 unread').waitFor()
})

it('leads from an alert of the system to the review that waits', async () => {
  // Leaves the inbox, so that the alert has to lead there from elsewhere.
  await button('Show calendar').click()
  // Puts a class in the place of the browser's notifications that grants permission and keeps the
  // latest alert as window.alerted. The page sets onclick on it, and the test calls that as a
  // click. This has to be in place before the review is asked for.
  await page.evaluate(() => {
    class Alert {
      static readonly permission = 'granted'
      onclick = () => undefined
      constructor(readonly title: string) {
        Object.assign(globalThis, { alerted: this })
      }
      close() {}
    }
    Object.assign(globalThis, { Notification: Alert })
  })
  const [maria] = site.deployment.data.people
  if (!maria) throw new Error('The team is not there.')
  askForReview(site.deployment, maria, 'Packing slips')
  await page.waitForFunction('window.alerted?.title === "Workflow: Packing slips"')
  await page.evaluate('window.alerted.onclick()')
  const review = page.getByRole('region', { name: 'Workflow review' })
  await review.getByRole('heading', { name: 'Look at the prices' }).waitFor()
  // Opening the review through the alert also counts as reading its entry.
  const entry = page.locator('.notification--read', { hasText: 'Packing slips' })
  await entry.waitFor()

  await button('Close review').click()
  await review.waitFor({ state: 'detached' })
  // The same alert must work again after the review was closed.
  await page.evaluate('window.alerted.onclick()')
  await review.waitFor()
})

it('no longer says "just now" to whoever comes back in the morning', async () => {
  const [maria, ines] = site.deployment.data.people
  if (!maria || !ines) throw new Error('The team is not there.')
  site.deployment.data.inbox.send(maria, ines, { body: 'Sleep well.' })
  const age = page.locator('.notification', { hasText: 'Sleep well.' }).locator('time')
  await expect.poll(() => age.innerText()).toBe('just now')
  // Moves the date without running the timers in between. An hour has 3,600,000 ms, and 9.5 of
  // them are shown as 9h, rounded down; the half keeps the seconds of the test from mattering.
  await page.clock.setSystemTime(Date.now() + 9.5 * 3_600_000)
  // Plays the return to the window, the moment at which the age has to be worked out again.
  await page.evaluate("dispatchEvent(new Event('focus'))")
  await expect.poll(() => age.innerText()).toBe('9h ago')
})
