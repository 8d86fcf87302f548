/*
 * Drives the access administration in a browser and checks what appears on screen against the
 * deployment behind it. The tests share `site`: its data is changed directly to play a colleague,
 * its faults cut, hold or refuse requests, and its recorded traffic shows what the page sent. A
 * change made by hand goes through a draft, a review dialog and a confirmation, and most tests
 * break into that path at some point. Faults have to be in place before the click that sends the
 * request they are meant for.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const site = freshWebSite()

/**
 * Returns right after the click, without waiting for the section to load. Callers rely on their
 * next locator action to wait for it.
 */
async function openSection(person: string, section: string) {
  const page = await site.enter('/admin', { person })
  await page.getByRole('tab', { name: section }).click()
  return page
}

/**
 * A function, since the recorded traffic grows: a poll has to ask for the list afresh.
 */
const drafts = () => site.deployment.traffic.to('POST', '/v1/access/drafts')
/**
 * A string matches any part of the accessible name, whatever its case. Where the beginning of the
 * name decides, callers pass a pattern such as /^Hiring/.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })
const keysKept = (page: Page) =>
  page.evaluate<string[]>(`Object.keys(sessionStorage).filter((key) => key.includes('access'))`)

it('tells after a lost connection and a reload that a change took effect, once', async () => {
  const { access } = site.deployment.data
  const page = await openSection('maria', 'Spaces')
  await button(page, 'Brand').click()
  await page.getByLabel('Find people by name or email').fill('tomas')
  await page.getByLabel('Direct access for Tomás Rey').selectOption('Writer')
  // Read before confirming, so that the test can count the change as a difference and needs no
  // fixed revision.
  const before = access.revision()
  // A browser sends a request again by itself while its connections break.
  site.deployment.faults.add({ path: /\/confirm$/, cut: 'answer', times: 20 })
  // The first fault lets the confirmation arrive and loses its answer. This one also stops the
  // page from reading the draft, or it could learn the outcome by itself and nothing would stay
  // unresolved.
  site.deployment.faults.add({
    method: 'GET',
    path: /\/access\/drafts\//,
    cut: 'request',
    times: 20,
  })
  await button(page, 'Confirm change').click()
  await page.getByText('The previous confirmation remains unresolved.').waitFor()
  await button(page, 'Cancel').click()
  await page.getByRole('heading', { name: 'Unresolved confirmation' }).waitFor()

  // Up to twenty cuts may be left over, and the status check below has to get through.
  site.deployment.faults.clear()
  // A reload empties the page's memory but not sessionStorage, so the page can still know of the
  // open confirmation afterwards.
  await page.reload()
  await button(page, 'Check status').click()
  await page.getByText('The saved receipt confirms the previous change committed.').waitFor()
  await button(page, 'Continue').click()
  await button(page, 'Brand').click()
  await page.getByText('Direct writer').waitFor()
  // The repeated confirmations together count as one change. Had a second one taken effect too,
  // the difference would be 2.
  expect(access.revision()).toBe(before + 1)
  expect(await keysKept(page)).toEqual([])
})

it('prepares no change of a Role that also opens the Spaces of others', async () => {
  const page = await openSection('maria', 'Spaces')
  await button(page, 'Brand').click()
  // The opened Space has a Roles tab of its own beside the one of the administration. The inner
  // one comes last in the document.
  await page.getByRole('tab', { name: 'Roles', exact: true }).last().click()
  await page.getByLabel('Role to attach to this Space').selectOption('Hiring')
  await button(page, 'Attach Role').click()
  const refusal = page.getByText(
    'Server Error: This change requires authority over the complete Role bundle.',
  )
  await refusal.waitFor()
  // Checked after the refusal has appeared, because an empty list straight after the click would
  // prove nothing.
  expect(drafts()).toEqual([])
  await button(page, 'Refresh access').click()
  await refusal.waitFor({ state: 'detached' })
})

it('asks for the next Role once one is attached', async () => {
  const page = await openSection('admin', 'Spaces')
  await button(page, 'People').click()
  await page.getByRole('tab', { name: 'Roles', exact: true }).last().click()
  const role = page.getByLabel('Role to attach to this Space')
  await role.selectOption('Member')
  await button(page, 'Attach Role').click()
  await button(page, 'Confirm change').click()
  // The new entry shows that the change has arrived. The next line reads the field once and does
  // not wait.
  await page.getByLabel('Access from Role Member').waitFor()
  expect(await role.inputValue()).toBe('')
})

it('keeps what somebody has changed of a Role when they press Escape or a colleague changes access', async () => {
  const { access, people } = site.deployment.data
  const page = await openSection('admin', 'Roles')
  await button(page, /^Hiring/).click()
  await button(page, 'Edit capabilities').click()
  await button(page, 'View Usage').click()
  await page.keyboard.press('Escape')
  // The colleague's change goes straight into the deployment's data. The page is not reloaded and
  // has to hear of it by itself.
  const [maria] = people
  if (maria) access.changed(maria, 'access.role_update')
  await page.getByText(/^Pending edits were entered at revision/).waitFor()
  // Edits made against an older revision cannot go to review until the current access was looked
  // at again.
  expect(await button(page, 'Review changes').isDisabled()).toBe(true)
  await button(page, 'Re-review current access').click()
  await button(page, 'Review changes').click()
  await button(page, 'Confirm change').click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // The capability was ticked before Escape and before the colleague's change, so finding it
  // stored shows that the edit outlived both.
  expect(access.roles.find(({ name }) => name === 'Hiring')?.capabilities).toContain('view_usage')
})

it('keeps nothing of a Role on screen that a colleague deletes', async () => {
  const { access, people } = site.deployment.data
  const page = await openSection('admin', 'Roles')
  await button(page, /^Hiring/).click()
  await button(page, 'Delete Role').waitFor()
  // Hiring has to be in the list: for a missing Role findIndex gives -1, and splice would then
  // take out the last one. The removal comes before the announcement, so that a page reading again
  // on hearing of it finds the Role gone.
  const place = access.roles.findIndex(({ name }) => name === 'Hiring')
  access.roles.splice(place, 1)
  const [maria] = people
  if (maria) access.changed(maria, 'access.role_delete')
  await page.getByText('No such Role').waitFor()
  expect(await button(page, 'Delete Role').count()).toBe(0)
  // Another Role still opens with its actions, so the deletion has emptied the view of the deleted
  // one alone.
  await button(page, /^Member/).click()
  await button(page, 'Delete Role').waitFor()
})

it('keeps what somebody was typing when access changes while their machine is asleep', async () => {
  const { data, sockets, traffic } = site.deployment
  const page = await openSection('admin', 'Roles')
  await button(page, /^Hiring/).click()
  await page.getByRole('tab', { name: 'Members' }).click()
  await button(page, 'Add people').click()
  const search = page.getByRole('textbox', { name: 'Search people to add' })
  await search.fill('Tom')
  // Refusing starts before the drop, so that the page cannot reconnect at once and hear of the
  // change below over a new socket.
  sockets.refuse(100)
  sockets.drop(1006)
  const [maria] = data.people
  if (maria) data.access.changed(maria, 'access.role_update')
  const reads = () => traffic.to('GET', '/v1/access/me').length
  // Taken just before the window comes back. The reads made while the section opened are thereby
  // left out of the count.
  const before = reads()
  await page.evaluate(`document.dispatchEvent(new Event('visibilitychange'))`)
  // Once when the window comes back, and once more for the new state of access.
  await expect.poll(reads).toBe(before + 2)
  sockets.refuse(0)
  expect(await search.inputValue()).toBe('Tom')
  await button(page, 'Review addition').click()
  await page.getByRole('dialog', { name: 'Review access changes' }).waitFor()
})

it('opens the Role that was just made, also where the list does not show it', async () => {
  const page = await openSection('admin', 'Roles')
  await page.getByLabel('Filter Roles').fill('Hiring')
  // Once this entry is gone the filter is in force. The new name does not contain the filter text,
  // so the list will not show that Role.
  await button(page, /^Super Admin/).waitFor({ state: 'detached' })
  await button(page, 'Create Role').click()
  await page.getByLabel('Role name').fill('Night shift')
  await page.keyboard.press('Enter')
  await button(page, 'Confirm change').click()
  await page.getByRole('heading', { name: 'Night shift' }).waitFor()
})

it('opens no review over another section than the one where somebody asked for it', async () => {
  const page = await openSection('maria', 'Spaces')
  await button(page, 'Brand').click()
  await page.getByLabel('Find people by name or email').fill('ines')
  // The answer is held back until release() is called, which leaves time to change the section
  // while the draft is being prepared.
  const release = site.deployment.faults.hold({ method: 'POST', path: '/v1/access/drafts' })
  await page.getByLabel('Direct access for Ines Carvalho').selectOption('Writer')
  // Without this wait the tab could change before the request was sent, and there would be no late
  // answer to test.
  await expect.poll(() => drafts().length).toBe(1)
  await page.getByRole('tab', { name: 'Roles' }).first().click()
  release()
  const discarded = () =>
    site.deployment.traffic.requests.filter(({ method }) => method === 'DELETE').length
  // The page withdraws the draft that nobody is waiting for any more. That request also marks the
  // moment from which the absence of a dialog means something.
  await expect.poll(discarded).toBe(1)
  expect(await page.getByRole('dialog').count()).toBe(0)
})

it('keeps the keyboard in its place while a change is looked at and carried out', async () => {
  const page = await openSection('admin', 'Roles')
  // Focus may move a little after the key was pressed, so callers poll this where they expect a
  // new place.
  const focused = () => page.evaluate<string>('document.activeElement.textContent')
  await button(page, /^Hiring/).press('Enter')
  await page.getByRole('tab', { name: 'Members' }).press('Enter')
  await button(page, 'Remove').press('Enter')
  await button(page, 'Confirm change').waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(focused).toBe('Remove')
  // Goes to whatever has the focus, not to a named button. It opens the review again because
  // Escape has put the focus back on Remove.
  await page.keyboard.press('Enter')
  // Nothing can be confirmed before it was checked.
  await expect.poll(() => button(page, 'Confirm change').isEnabled()).toBe(true)
  await button(page, 'Confirm change').press('Enter')
  await page.getByText('No members on this page.').waitFor()
  // The Remove button has gone with its row, so the focus has to land elsewhere, on the element
  // that begins with the Role's name.
  await expect.poll(focused).toMatch(/^Hiring/)
})

it('tells people what became of a change that took away their own rights', async () => {
  const { deployment } = site
  const page = await openSection('maria', 'Spaces')
  await button(page, 'Brand').click()
  // The person signed in lowers their own access, so once this is confirmed they may no longer
  // read its receipt.
  await page.getByLabel('Direct access for Maria Lindqvist').selectOption('Reader')
  deployment.faults.add({ path: /\/confirm$/, cut: 'answer', times: 20 })
  deployment.faults.add({ method: 'GET', path: /\/drafts\//, cut: 'request', times: 20 })
  await button(page, 'Confirm change').click()
  await page.getByText('The previous confirmation remains unresolved.').waitFor()
  deployment.faults.clear()
  await button(page, 'Cancel').click()
  await button(page, 'Check status').click()
  // The page can say that the change was applied, though not what the receipt contains.
  await page.getByText('Applied; receipt details unavailable with current access.').waitFor()
  await button(page, 'Continue').click()
  await page.getByText('Admin access required').waitFor()
})

it('knows what became of an account although the deployment was cut off', async () => {
  const page = await openSection('admin', 'Accounts')
  const row = page.getByRole('listitem').filter({ hasText: 'Tomás Rey' })
  // The order counts: the second pass starts from the inactive account that the first one leaves
  // behind.
  for (const [change, outcome, status] of [
    ['Deactivate', 'was deactivated', 'Inactive'],
    ['Reactivate', 'was reactivated', 'Active'],
  ] as const) {
    // The deployment carries out the change but its answer is lost, so the page has to find out
    // the outcome in another way.
    site.deployment.faults.add({ method: 'POST', path: /\/accounts\//, cut: 'answer', times: 20 })
    await row.getByRole('button').click()
    await page.getByText(change, { exact: true }).click()
    await button(page, `${change} account`).click()
    await page.getByText(`tomas@northlight.example ${outcome}.`).waitFor()
    // Must be exact, since a loose match for "Active" would also accept "Inactive".
    await row.getByText(status, { exact: true }).waitFor()
    site.deployment.faults.clear()
  }
})

it('reads the security log again when the same filters are applied once more', async () => {
  const page = await openSection('admin', 'Security Log')
  const reads = () => site.deployment.traffic.to('GET', '/v1/access/security-log').length
  await page.getByLabel('Event filter').fill('access.role_update')
  // Opening the section has already read the log once, so the first click makes 2. The second
  // click sends the same filter and still has to make 3.
  for (const count of [2, 3]) {
    await button(page, 'Apply filters').click()
    await expect.poll(reads).toBe(count)
  }
})

it('finds everybody who gets into a Space that is shared with more people and Roles than a page lists', async () => {
  const { data, origin } = site.deployment
  await fetch(`${origin}/_test/crowd`, { method: 'POST' })
  const brand = data.knowledge.spaces.find(({ name }) => name === 'Brand')
  for (const { spaces } of data.access.roles) spaces[brand?.id ?? ''] = 'reader'
  // Taken after the crowd was added, as the last 120 entries of the list.
  const crowd = data.people.slice(-120)
  brand?.members.push(...crowd.map(({ id }) => ({ user_id: id, role: 'reader' as const })))
  const page = await openSection('maria', 'Spaces')
  await button(page, 'Brand').click()
  // The first page lists no people at all, so somebody who only looks there would miss them.
  // Loading more, or searching by email, has to bring them up.
  await page.getByText('No direct people access on this page.').waitFor()
  await button(page, 'Load more assignments').click()
  await page.getByLabel('Direct access for Maria Lindqvist').waitFor()
  await page.getByLabel('Find people by name or email').fill(crowd.at(-1)?.email ?? '')
  await page.getByText('Direct reader').waitFor()
  await button(page, 'Remove').waitFor()
})

it('says nothing of an exported log to people who may no longer see it', async () => {
  const { access, people } = site.deployment.data
  const everybody = access.roles.find(({ name }) => name === 'Member')
  const [maria] = people
  if (!everybody || !maria) throw new Error('The sample needs them.')
  const { capabilities } = everybody
  // Builds a new array and leaves the old one as it was, so that the same list can be put back
  // further down.
  everybody.capabilities = [...capabilities, 'view_security_log']
  const page = await openSection('ines', 'Security Log')
  const release = site.deployment.faults.hold({ path: '/v1/access/security-log/export' })
  await button(page, 'Export CSV').click()
  const answers = () =>
    site.deployment.traffic.to('GET', '/v1/access/security-log/export').map(({ status }) => status)
  // A status of null stands for a request without an answer yet: the export is under way when the
  // right to it is taken away.
  await expect.poll(answers).toEqual([null])
  everybody.capabilities = capabilities
  access.changed(maria, 'access.role_update')
  await page.getByRole('tab', { name: 'Security Log' }).waitFor({ state: 'detached' })
  release()
  // The held request is judged by the rights that apply when it is released, hence 403.
  await expect.poll(answers).toEqual([403])
  // A message about the export could still follow the answer, so the page is left to settle before
  // its absence is checked.
  await page.waitForLoadState('networkidle')
  expect(await page.getByText('Security Log export').count()).toBe(0)
})

it('leads back from what somebody may do to the people who were searched for', async () => {
  const page = await site.enter('/admin?section=access-people', { person: 'admin' })
  await page.getByLabel('Search people').fill('tomas')
  await page.getByText('Ines Carvalho').waitFor({ state: 'detached' })
  await button(page, 'View access').click()
  await button(page, 'Close access details').click()
  // Closing the details puts the focus back on the button that opened them.
  await page.locator('button:focus', { hasText: 'View access' }).waitFor()
  expect(await page.getByLabel('Search people').inputValue()).toBe('tomas')
})
