/*
 * Checks access rules, classification and Spaces in the file tree, signed in as one person. Before
 * each test a fresh `page` is opened and the tree is clicked down to one document; the locator
 * helpers read that shared variable when called, so they follow it from test to test. Tests act on
 * screen and then compare with the deployment's own data. Faults refuse a request or hold it back
 * until a returned function is called, which fixes the order of events that would otherwise race.
 */
import type { Page } from 'playwright-core'
import { beforeEach, expect, it } from 'vitest'
import { freshWebSite } from './freshWebSite'

const LAUNCH = 'engineering/Launch'
const PLAN = `${LAUNCH}/Launch plan.md`
/**
 * `encodeURI` leaves the slashes and turns the space into %20, giving
 * `engineering/Launch/Launch%20plan.md` inside the path.
 */
const RULES = `/v1/knowledge/documents/${encodeURI(PLAN)}/permissions`

const site = freshWebSite()
let page: Page
beforeEach(async () => {
  page = await site.enter('/files', { person: 'ines' })
  // From the outside in: the click on a deeper row waits until that row is there.
  for (const path of ['engineering', LAUNCH, PLAN]) await row(path).click()
})

const row = (path: string) => page.locator(`[data-path="${path}"]`)
const button = (name: string) => page.getByRole('button', { name, exact: true })
const field = (name: string) => page.getByLabel(name, { exact: true })
const focusedPath = () => page.locator(':focus').getAttribute('data-path')
const classification = () => page.getByLabel(/^Classification, currently/)
/**
 * `expect.unreachable()` throws, so callers get a person and need not handle undefined.
 */
const ines = () =>
  site.deployment.data.people.find(({ email }) => email.startsWith('ines')) ?? expect.unreachable()
const nodeAt = (path: string) =>
  site.deployment.data.knowledge.find(path, ines()) ?? expect.unreachable()

async function openAccess() {
  await row(PLAN).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Access' }).click()
}

it('lets somebody into a document, and counts that as done though the rules cannot be read again', async () => {
  await openAccess()
  await button('Add').click()
  await page.getByText('Pick a person from the list.').waitFor()
  // Capitals on purpose: the search must find Maria whatever the case.
  await field('Search people').fill('MARIA')
  await button('Maria Lindqvist, maria@northlight.example').click()
  await field('Level for new access rule').selectOption('Can edit')
  // Fails just the reading of the rules, and only once the dialog has opened with them. The change
  // itself goes through, and 100 times leaves enough refusals for repeated attempts.
  const takeBack = site.deployment.faults.add({
    method: 'GET',
    path: RULES,
    times: 100,
    answer: { status: 503 },
  })
  await button('Add').click()
  await page.getByText('Saved. Reading the access rules again…').waitFor()
  expect(nodeAt(PLAN).rules.grants).toMatchObject([{ level: 'edit' }])
  expect(await page.getByRole('dialog').getByRole('alert').count()).toBe(0)
  takeBack()
  // `inputValue` waits for the field, which can appear once reading works again.
  expect(await field('Level for Maria Lindqvist').inputValue()).toBe('edit')
})

it('sends with each change what holds by then, and shows the old value of one that is refused', async () => {
  await openAccess()
  const everyone = field('Default level for Space members')
  await everyone.selectOption('Read only')
  // Follows without waiting for the first change to be stored. If it sent the rules as first read,
  // it would undo `read_only`, so the check below wants both values.
  await button('Disable Agent editing').click()
  await expect
    .poll(() => nodeAt(PLAN).rules)
    .toMatchObject({ defaultLevel: 'read_only', agentReadOnly: true })
  site.deployment.faults.add({ method: 'PUT', path: RULES, answer: { status: 403 } })
  await everyone.selectOption('Can edit')
  await page.getByRole('dialog').getByRole('alert').waitFor()
  // Back to the last value the deployment accepted, not to the one before both changes.
  expect(await everyone.inputValue()).toBe('read_only')
})

it('never shows for one document how another was classified, and undoes only that', async () => {
  // Keeps the change under way until `answer()` is called, so that another document is on screen
  // when it ends.
  const answer = site.deployment.faults.hold({
    method: 'PUT',
    path: '/v1/knowledge/classification',
  })
  await classification().selectOption('Confidential')
  await row(`${LAUNCH}/Safety test.md`).click()
  await page
    .getByRole('heading', { name: /Safety test/ })
    .first()
    .waitFor()
  // Read while the change is still held. Neither its end nor the undo may alter this value, as
  // both belong to the first document.
  const shown = await classification().inputValue()
  answer()
  await page.getByText('Classification changed from Internal to Confidential.').waitFor()
  expect(await classification().inputValue()).toBe(shown)
  await button('Undo').click()
  await page.getByText('Classification change undone (Confidential → Internal).').waitFor()
  expect(nodeAt(PLAN).classification).toBe('internal')
  expect(await classification().inputValue()).toBe(shown)
})

it('classifies a folder as it was checked, and takes that back', async () => {
  await row(LAUNCH).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Classify folder…' }).click()
  await field('Resulting classification for folder contents').selectOption('Public')
  await button('Classify folder').click()
  await page.getByText(/^Classified \d+ items\.$/).waitFor()
  expect(nodeAt(PLAN).classification).toBe('public')
  await button('Undo').click()
  await page.getByText('Folder classification change undone.').waitFor()
  expect(nodeAt(PLAN).classification).toBe('internal')
})

it('keeps the members of a Space on screen while their change makes the tree read everything again', async () => {
  await button('Create Space').click()
  // Differs from the reserved name in case and outer spaces, and must be refused all the same.
  await field('Name').fill(' PERSONAL ')
  await page.keyboard.press('Enter')
  await page.getByText('“Personal” is reserved for your private Space.').waitFor()
  await field('Name').fill('Studio')
  await page.keyboard.press('Enter')
  await row('studio').hover()
  await button('Manage Studio, Public Space members').click()
  await field('Search people or enter email').fill('tomas@northlight.example')
  await page.keyboard.press('Enter')
  const role = field('Role for tomas@northlight.example')
  await role.selectOption('writer')
  // The field is enabled again when the change is through. It must still be on screen then,
  // although the tree reads its content again.
  await expect.poll(() => role.isEnabled()).toBe(true)
  expect(await role.inputValue()).toBe('writer')
  await button('Remove tomas@northlight.example').click()
  await role.waitFor({ state: 'detached' })
  await row('studio').waitFor()
  await button('Close member menu').click()
  await expect.poll(focusedPath).toBe('studio')
})

it('says why a Space could not be deleted, and keeps it', async () => {
  await button('Create Space').click()
  await field('Name').fill('Studio')
  await page.keyboard.press('Enter')
  const remove = async () => {
    await row('studio').hover()
    await button('Studio, Public Space menu').click()
    await page.getByRole('menuitem', { name: 'Delete' }).click()
    // The menu entry above has the role `menuitem`, so this finds the button that confirms, not
    // the entry of the same name.
    await button('Delete').click()
  }
  site.deployment.faults.add({ method: 'DELETE', answer: { status: 500 } })
  await remove()
  await page.getByText(/^Server Error/).waitFor()
  await expect.poll(focusedPath).toBe('studio')

  const answer = site.deployment.faults.hold({ method: 'DELETE' })
  await remove()
  // While the deletion is under way the row keeps the focus. Once the row is gone the focus must
  // move to another one, here `people`, or keyboard users would lose their place.
  await expect.poll(focusedPath).toBe('studio')
  answer()
  await row('studio').waitFor({ state: 'detached' })
  await expect.poll(focusedPath).toBe('people')
})
