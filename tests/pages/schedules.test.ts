/*
 * Checks the page of schedules against the deployment behind it: choosing, editing, creating,
 * deleting, and what happens there without the page. Each test starts on a fresh page held in a
 * shared variable, finds schedules by title in the deployment's data and acts through buttons.
 * Several tests hold a request back and release it after the person has moved on, because a late
 * answer must change neither the form nor the view they have reached.
 */
import { fireSchedule } from '@loomwell/sample-deployment'
import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()
let page: Page

beforeEach(async () => {
  page = await site.enter('/schedules')
})

/**
 * `exact` has no effect on a regular expression, so `/^Launch overview/` also finds a button whose
 * name goes on after the title.
 */
const press = (name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).first().click()
const title = () => page.getByLabel('Title')
const listed = (name: string) =>
  site.deployment.data.schedules.filter((each) => each.title === name)
const scheduleCalled = (name: string) => listed(name)[0] ?? expect.unreachable()
const heading = (name: string) => page.getByRole('heading', { name, level: 2, exact: true })

it('changes the schedule whose values it shows, and only what a person has changed', async () => {
  const shown = scheduleCalled('Launch overview')
  // A copy, so that the comparison at the end would notice a change made to the record in place.
  const next = { ...scheduleCalled('What resellers asked') }
  await press(/^Launch overview/)
  await heading('Launch overview').waitFor()
  // The second schedule cannot arrive yet, so the first stays on screen although another has been
  // chosen. "Edit schedule" must then open the one that is seen.
  const release = site.deployment.faults.hold({ path: `/v1/schedules/${next.id}` })
  await press(/^What resellers asked/)
  await press('Edit schedule')
  expect(await title().inputValue()).toBe('Launch overview')
  release()
  await title().fill('What is late')
  await press('Save changes')
  await heading('What is late').waitFor()
  await page.locator('[aria-label="Edit schedule"]:focus').waitFor()

  const sent = site.deployment.traffic.requests.filter(({ method }) => method === 'PATCH')
  // The whole list is compared: a second PATCH, or a field nobody has touched, would fail here.
  expect(sent.map(({ path, body }) => [path, body])).toEqual([
    [`/v1/schedules/${shown.id}`, { title: 'What is late' }],
  ])
  expect(scheduleCalled('What resellers asked')).toEqual(next)
})

it('leaves people where they have gone while a change was on its way', async () => {
  await press(/^Launch overview/)
  await press('Edit schedule')
  await title().fill('What is very late')
  const release = site.deployment.faults.hold({ method: 'PATCH' })
  await press('Save changes')
  await press(/^What resellers asked/)
  await heading('What resellers asked').waitFor()
  await press('New schedule')
  // The answer comes when the form for a new schedule is open. The notice may appear, but the form
  // has to stay.
  release()
  await page.getByText('Schedule saved.').waitFor()
  await heading('New schedule').waitFor()
  await press('Cancel')
  await heading('What resellers asked').waitFor()
})

it('leads back to the schedule from before, also in a page that was loaded anew', async () => {
  for (const name of ['Launch overview', 'What resellers asked']) {
    await press(new RegExp(`^${name}`))
    await heading(name).waitFor()
  }
  await page.reload()
  await heading('What resellers asked').waitFor()
  // The reload adds no step to the history, so going back passes the first schedule and then the
  // page with none selected.
  await page.goBack()
  await heading('Launch overview').waitFor()
  await page.goBack()
  await heading('Select a schedule').waitFor()
})

it('keeps what was typed for a new schedule, and makes one though its answer is lost', async () => {
  await press('New schedule')
  await title().fill('Samples of the week')
  await press(/^What resellers asked/)
  await heading('What resellers asked').waitFor()
  await press('New schedule')
  expect(await title().inputValue()).toBe('Samples of the week')

  await page.getByLabel('Instructions').fill('Name everybody whose sample is late.')
  await page.getByLabel('When').focus()
  // Fills the parts of the field in turn: month 01, day 05, year 2027, hour 09, minute 30, AM.
  await page.keyboard.type('010520270930AM')
  expect(await page.getByLabel('When').inputValue()).toBe('2027-01-05T09:30')
  await page.getByRole('radio', { name: 'Recurring' }).click()
  await page.getByRole('radio', { name: 'Weekly' }).click()
  // Takes Monday away again, which was already chosen. No weekday is left, so creating must be
  // refused.
  await page.getByRole('button', { name: 'Mon', exact: true }).click()
  await press('Create schedule')
  await page.getByText('select at least one weekday').waitFor()
  await page.getByRole('button', { name: 'Thu', exact: true }).click()
  await page.locator('[type=time]').fill('09:30')
  // Empties the hour alone, and the 8 typed next replaces it. The minutes stay, so 09:30 becomes
  // 08:30.
  await page.keyboard.press('Backspace')
  await page.keyboard.type('8')
  // A browser sends by itself again what has got no answer at all.
  const lost = { cut: 'answer', afterBytes: 1 } as const
  site.deployment.faults.add({ method: 'POST', path: '/v1/schedules', ...lost })
  await press('Create schedule')
  await heading('Samples of the week').waitFor()
  // The deployment has made the schedule although its answer broke off after one byte. The page
  // must find that one and not make a second.
  expect(listed('Samples of the week')).toHaveLength(1)
  expect(scheduleCalled('Samples of the week').recurrence).toMatchObject({ hour: 8, minute: 30 })
  await press('New schedule')
  // The kept text has served its purpose and must not come back in the next new schedule.
  expect(await title().inputValue()).toBe('')
  await press('Cancel')
})

it('follows what happens to schedules elsewhere, and brings a cancelled one back', async () => {
  await press(/^Book the photographer/)
  await heading('Book the photographer').waitFor()
  await fireSchedule(site.deployment, scheduleCalled('Book the photographer'), { fails: true })
  // The page hears of this without a reload or a click.
  await page.getByText('Book the photographer failed').waitFor()
  await page.getByText('Completed', { exact: true }).waitFor()
  // The chat in which it worked leads back to it.
  await press('View')
  await page.getByTitle('Open Book the photographer').click()
  await page.getByText('Completed', { exact: true }).waitFor()

  await press(/^What resellers asked/)
  await heading('What resellers asked').waitFor()
  await press('Delete schedule')
  await press('Delete')
  await press('Revert cancellation')
  await page.getByRole('button', { name: 'Delete schedule' }).waitFor()
  expect(scheduleCalled('What resellers asked').status).toBe('active')
})
